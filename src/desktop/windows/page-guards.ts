import { z } from 'zod';
import { UNLOCK_FIRST } from '../../contracts/desktop/page-bridge.js';
import { type Failure, failure } from '../../contracts/failure.js';
import type { AppWindow } from '../../platform/desktop.js';
import type { ApplicationWindows } from './application-windows.js';
import { validDesktopRequestSize } from './request-size.js';

/** What the guards ask of the desktop. */
export interface GuardedDesktop {
  readonly quitting: boolean;
  readonly locked: boolean;
  /** Whether this is the small window for unlocking and for the password. */
  isAuxiliary(window: AppWindow): boolean;
}

/** An operation that a page asks for. */
export interface PageRequest {
  readonly window: AppWindow;
  readonly topFrame: boolean;
  readonly request: unknown;
}

interface Asked extends PageRequest {
  readonly desktop: GuardedDesktop;
  readonly windows: ApplicationWindows;
}

const refused = (detail?: string) => failure('INVALID_REQUEST', 'request', [], detail);

const SmallWindowRequest = z.looseObject({
  operation: z.enum(['desktop.status', 'desktop.unlock', 'desktop.password']),
});

export const PreviewRequest = z.looseObject({
  operation: z.literal('output.preview'),
  input: z.looseObject({ path: z.string(), offset: z.number().default(0) }),
});

/** Whether the request may pass; undefined leaves that to the next guard. */
type Guard = (asked: Asked) => boolean | Failure | undefined;

/** In this order: unlocking must work while locked, and nothing is looked into before it is known who asks. */
const guards: readonly Guard[] = [
  function whileQuitting({ desktop }) {
    return desktop.quitting ? failure('APP_UNAVAILABLE', 'request') : undefined;
  },
  function smallWindow({ desktop, window, topFrame, request }) {
    if (!desktop.isAuxiliary(window)) return undefined;
    return topFrame && validDesktopRequestSize(request) && SmallWindowRequest.safeParse(request).success;
  },
  function whileLocked({ desktop }) {
    return desktop.locked ? refused(UNLOCK_FIRST) : undefined;
  },
  function embeddedFrame({ topFrame }) {
    return topFrame ? undefined : false;
  },
  function otherWindow({ windows, window, request }) {
    if (window === windows.main) return undefined;
    const preview = windows.previewOf(window);
    const { data } = PreviewRequest.safeParse(request);
    const isItsOwn = preview && data && (data.input.path === preview.path || preview.images.accepts(data.input.path));
    return isItsOwn ? undefined : false;
  },
  function size({ request }) {
    return validDesktopRequestSize(request);
  },
];

/** Gives the failure with which the request is refused, or undefined when it may pass. */
export function refusalOf(asked: Asked): Failure | undefined {
  for (const guard of guards) {
    const verdict = guard(asked);
    if (verdict === undefined) continue;
    if (verdict === true) return undefined;
    return verdict || refused();
  }
  return undefined;
}
