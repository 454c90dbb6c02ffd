import { z } from 'zod';

const Place = z.object({ left: z.number(), top: z.number(), width: z.number(), height: z.number() });

const WindowState = z.object({ visible: z.boolean(), focused: z.boolean(), place: Place });
export type WindowState = z.output<typeof WindowState>;

/** What the scripts in a window tell the host, one of these at a time. */
export const PageMessage = z.object({
  /** A call of the page, answered under the same number. */
  call: z.object({ id: z.int(), member: z.string(), args: z.array(z.unknown()) }).optional(),
  /** An address for which the page wants a window of its own. */
  open: z.string().optional(),
  /** The address of a link that the user has followed. */
  link: z.string().optional(),
  /** A key, a mouse button or the wheel. */
  activity: z.literal(true).optional(),
  state: WindowState.optional(),
});
export type PageMessage = z.output<typeof PageMessage>;

/** What the host tells the bridge: the answer to a call, or an event. */
export type HostMessage = { id: number; value?: unknown; error?: string } | { event: string; payload: unknown };
