import type { DesktopStatusSchema } from '../contracts/desktop/desktop.js';
import type { NavigationTarget } from '../contracts/desktop/page-bridge.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { SettingsSchema } from '../contracts/settings/settings.js';
import type { Desktop, Notices } from '../platform/desktop.js';
import type { HostTexts } from './texts.js';

export interface WorkNoticeParts {
  readonly settings: () => SettingsSchema;
  readonly texts: () => HostTexts;
  /** Whether the user is looking at the main window. */
  readonly isWatched: () => boolean;
  /** Whose execution it is. Fails when nobody knows it any more. */
  readonly agentOf: (executionId: string) => string | undefined;
  /** The user has clicked a notice. */
  readonly onClick: (target: NavigationTarget | undefined) => void;
}

/** A run of a schedule that has ended. */
export interface ScheduledRun {
  readonly agentId: string;
  readonly status: string;
  readonly executionId: string | null;
  readonly outputPath: string;
}

type Target = Omit<NavigationTarget, 'workspace'>;

interface News {
  readonly body: string;
  readonly target?: NavigationTarget;
}

const TOGETHER_MS = 1_500;
const MAX_SHOWN = 32;
const MAX_HEARD = 512;

/** Tells the user in the notices of the system what became of work in the background. */
export class WorkNotices {
  #notices: Notices | undefined;
  #status: DesktopStatusSchema['notificationStatus'] = 'not-tested';
  /** The notices that may still be seen, the oldest first. */
  readonly #shown = new Set<{ takeBack: () => void }>();
  readonly #heard = new Set<string>();
  #news: News[] = [];
  #timer: NodeJS.Timeout | undefined;

  constructor(private readonly parts: WorkNoticeParts) {}

  /** False until `open` has found where notices are shown. */
  get supported(): boolean {
    return this.#notices !== undefined;
  }

  get status(): DesktopStatusSchema['notificationStatus'] {
    return this.#status;
  }

  async open(system: Pick<Desktop, 'openNotices'>): Promise<void> {
    this.#notices = await system.openNotices();
  }

  hear(event: ExecutionEvent): void {
    const { type, executionId } = event;
    if ((type !== 'completed' && type !== 'failed') || !this.#isNew(`${executionId}:${type}`)) return;
    const { settings, texts, isWatched } = this.parts;
    const { notifyCompleted, notifyFailed } = settings().desktop;
    const wanted = type === 'failed' ? notifyFailed : notifyCompleted && !isWatched();
    if (!wanted) return;
    this.#add(texts()[type], this.#targetOf(executionId));
  }

  /** Only for a run that did not start: what became of its execution is heard from that. */
  hearRun({ agentId, status, executionId, outputPath }: ScheduledRun): void {
    if (executionId !== null || status !== 'failed' || !this.parts.settings().desktop.notifyFailed) return;
    const report = outputPath.replace(/result\.json$/, 'result.md');
    this.#add(this.parts.texts().notStarted, { agentId, executionId: '', outputPath: report });
  }

  /** An agent waits for an answer. */
  call(): void {
    const { settings, texts } = this.parts;
    if (settings().desktop.notifyFailed) this.#show({ body: texts().failed });
  }

  test(): void {
    this.#show({ body: this.parts.texts().testNotice });
  }

  /** Takes back all notices that may still be seen. */
  clear(): void {
    for (const notice of this.#shown) notice.takeBack();
    this.#shown.clear();
  }

  close(): void {
    clearTimeout(this.#timer);
    this.clear();
  }

  #targetOf(executionId: string): Target | undefined {
    try {
      const agentId = this.parts.agentOf(executionId);
      return agentId === undefined ? undefined : { agentId, executionId };
    } catch {
      return undefined; // the notice then leads to the application and no further
    }
  }

  #isNew(key: string): boolean {
    if (this.#heard.has(key)) return false;
    this.#heard.add(key);
    const [oldest] = this.#heard;
    if (oldest !== undefined && this.#heard.size > MAX_HEARD) this.#heard.delete(oldest);
    return true;
  }

  /** What comes shortly after becomes part of the same notice, without delaying it. */
  #add(body: string, target?: Target): void {
    const workspace = this.parts.settings().workspaceDirectory ?? null;
    this.#news.push({ body, target: target && { ...target, workspace } });
    this.#timer ??= setTimeout(() => this.#showNews(), TOGETHER_MS);
  }

  #showNews(): void {
    const [news, last] = [this.#news, this.#news.at(-1)];
    this.#news = [];
    this.#timer = undefined;
    if (!last) return;
    const { texts, settings } = this.parts;
    const body = news.length === 1 ? last.body : texts().several(news.length, settings().brandName);
    this.#show({ body, target: last.target });
  }

  #show({ body, target }: News): void {
    const { settings, onClick } = this.parts;
    if (!this.#notices) {
      this.#status = 'unsupported';
      return;
    }
    const [oldest] = this.#shown;
    if (oldest && this.#shown.size >= MAX_SHOWN) {
      oldest.takeBack();
      this.#shown.delete(oldest);
    }
    const notice = { takeBack: () => {} };
    const end = (status = this.#status) => {
      this.#status = status;
      this.#shown.delete(notice);
    };
    this.#shown.add(notice);
    this.#status = 'submitted';
    notice.takeBack = this.#notices.show(
      { title: settings().brandName, body },
      {
        onShown: () => {
          this.#status = 'shown';
        },
        onFailed: () => end('failed'),
        onClosed: () => end(),
        onClicked: () => onClick(target),
      },
    );
  }
}
