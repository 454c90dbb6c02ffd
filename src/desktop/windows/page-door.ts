import type { pageBridge } from '../../contracts/desktop/page-bridge.js';
import { type Envelope, failure } from '../../contracts/failure.js';
import { OutputPathSchema } from '../../contracts/outputs/output-result.js';
import { webLink } from '../../contracts/web-link.js';
import type { AppWindow, Desktop, PageCall, PageHost } from '../../platform/desktop.js';
import type { ApplicationWindows } from './application-windows.js';
import { type GuardedDesktop, type PageRequest, PreviewRequest, refusalOf } from './page-guards.js';
import type { PathDialogs } from './path-dialogs.js';

export interface PageDoorParts {
  readonly desktop: GuardedDesktop & {
    /** The page of the main window can go where a notice leads. */
    ready(): void;
    openOutput(path: string, uiLanguage: string): Promise<void>;
  };
  readonly windows: ApplicationWindows;
  readonly system: Pick<Desktop, 'openWebPage' | 'windows'>;
  readonly paths: PathDialogs;
  readonly invoke: (request: unknown) => Promise<{ readonly envelope: Envelope }>;
}

type Member = (typeof pageBridge.requests)[number];

/** Where the requests of all pages arrive. */
export class PageDoor implements PageHost {
  constructor(private readonly parts: PageDoorParts) {}

  async onCall(window: AppWindow, { member, args: [request], topFrame }: PageCall): Promise<unknown> {
    return this.#members[member as Member]({ window, request, topFrame });
  }

  readonly #members: Record<Member, (asked: PageRequest) => unknown> = {
    invoke: (asked) => this.#invoke(asked),
    pickPaths: (asked) => (this.#mayChoose(asked) ? this.parts.paths.pick(asked.request) : []),
    chooseAgentBundle: (asked) => (this.#mayChoose(asked) ? this.parts.paths.chooseAgentBundle(asked.request) : null),
    desktopReady: (asked) => {
      if (this.#isMain(asked)) this.parts.desktop.ready();
    },
  };

  #isMain({ window, topFrame }: PageRequest): boolean {
    return topFrame && window === this.parts.windows.main;
  }

  #mayChoose(asked: PageRequest): boolean {
    return this.#isMain(asked) && !this.parts.desktop.locked;
  }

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
    const link = webLink(address);
    if (!link || desktop.locked || desktop.isAuxiliary(window)) return;
    const { page } = system.windows;
    if (!link.startsWith(page)) {
      system.openWebPage(link).catch((error) => console.error(`${link} was not opened:`, error));
      return;
    }
    const { hash, href } = new URL(link);
    const parameters = new URLSearchParams(hash.slice(1));
    const { data: path } = OutputPathSchema.safeParse(parameters.get('outputPreview'));
    if (window !== windows.main || href !== `${page}${hash}` || path === undefined) return;
    const language = parameters.get('uiLanguage') ?? '';
    void desktop.openOutput(path, ['zh-TW', 'en'].includes(language) ? language : 'system');
  }
}
