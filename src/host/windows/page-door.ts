import { type Envelope, failure } from '../../contracts/failure.js';
import { OutputPathSchema } from '../../contracts/output-result.js';
import type { pageBridge } from '../../contracts/page-bridge.js';
import { webLink } from '../../contracts/web-link.js';
import type { AppWindow, Desktop, PageCall, PageHost } from '../../platform/desktop.js';
import type { Invoke } from '../invoke.js';
import type { HostTexts } from '../texts.js';
import type { ApplicationWindows } from './application-windows.js';
import { type GuardedDesktop, type PageRequest, PreviewRequest, refusalOf } from './page-guards.js';

export interface PageDoorParts {
  readonly desktop: GuardedDesktop & {
    /** The page of the main window can follow a navigation target now. */
    ready(): void;
    openPreview(path: string, uiLanguage: string): void;
  };
  readonly windows: ApplicationWindows;
  readonly system: Pick<Desktop, 'dialogs' | 'openWebPage' | 'windows'>;
  readonly invoke: Invoke;
  readonly texts: () => HostTexts;
}

type Member = (typeof pageBridge.requests)[number];

/** Where the requests of all pages arrive. */
export class PageDoor implements PageHost {
  constructor(private readonly parts: PageDoorParts) {}

  async onCall(window: AppWindow, { member, args: [argument], topFrame }: PageCall): Promise<unknown> {
    if (member === 'invoke') return this.#invoke({ window, topFrame, request: argument });
    const { desktop, windows } = this.parts;
    const allowed = topFrame && window === windows.main && !desktop.locked;
    return this.#members[member as Exclude<Member, 'invoke'>](allowed, argument);
  }

  readonly #members: Record<Exclude<Member, 'invoke'>, (allowed: boolean, argument: unknown) => Promise<unknown>> = {
    pickPaths: async (allowed, options) => {
      if (!allowed) return [];
      const kind = (options as { mode?: unknown } | null)?.mode === 'file' ? 'file' : 'folder';
      return (await this.parts.system.dialogs.pick({ kind, many: true })) ?? [];
    },
    chooseAgentBundle: async (allowed, mode) => {
      const { system, texts } = this.parts;
      const { exportAgent, importAgent, agentBundle } = texts();
      const filter = { name: agentBundle, extension: 'kestrov' };
      if (!allowed) return null;
      if (mode === 'export') {
        return (await system.dialogs.save({ path: 'agent.kestrov', title: exportAgent, filter })) ?? null;
      }
      if (mode !== 'import') return null;
      const chosen = await system.dialogs.pick({ kind: 'file', many: false, title: importAgent, filter });
      return chosen?.[0] ?? null;
    },
    desktopReady: async (allowed) => {
      if (allowed) this.parts.desktop.ready();
    },
  };

  async #invoke(asked: PageRequest): Promise<Envelope> {
    const { desktop, windows, invoke } = this.parts;
    const refusal = refusalOf({ ...asked, desktop, windows });
    if (refusal) return refusal;
    const preview = windows.previewOf(asked.window);
    const { envelope } = await invoke(asked.request);
    if (!preview || !envelope.ok) return envelope;

    const { path, offset } = PreviewRequest.parse(asked.request).input;
    if (path === preview.path) preview.images.observe(path, offset, envelope.data);
    else if (!preview.images.matches(envelope.data)) {
      return failure('INVALID_REQUEST', 'output.preview', [], 'This image has changed since the report was saved.');
    }
    return envelope;
  }

  /** The web opens in the user's browser. Of the application itself only one more window can be had: a preview. */
  onOpen(window: AppWindow, address: string): void {
    const { desktop, windows, system } = this.parts;
    if (desktop.locked || desktop.isAuxiliary(window)) return;
    const { page } = system.windows;
    const link = webLink(address);
    if (!link?.startsWith(page)) {
      if (link) system.openWebPage(link).catch((error) => console.error(`${link} was not opened:`, error));
      return;
    }
    const { hash, href } = new URL(link);
    const { outputPreview, uiLanguage = '' } = Object.fromEntries(new URLSearchParams(hash.slice(1)));
    const { data: path } = OutputPathSchema.safeParse(outputPreview);
    if (window !== windows.main || href !== `${page}${hash}` || path === undefined) return;
    desktop.openPreview(path, ['zh-TW', 'en'].includes(uiLanguage) ? uiLanguage : 'system');
  }
}
