import { JSON_PAYLOAD_BUDGET } from '../contracts/limits.js';
import type { OutputAttributionSchema } from '../contracts/outputs/output-result.js';
import { jsonBytes } from '../contracts/request.js';

interface Attributed {
  readonly attribution?: OutputAttributionSchema | null | undefined;
}

/**
 * A file may draw on more accounts than a reply can name. It names as many as fit, since what such a file shows is shown
 * with care; the manifest keeps all of them.
 */
export function withinReply<Reply extends Attributed>(reply: Reply): Reply {
  const { attribution } = reply;
  const { length = 0 } = attribution?.connectionSources ?? [];
  if (length <= 1 || jsonBytes(reply) <= JSON_PAYLOAD_BUDGET) return reply;
  const connectionSources = attribution?.connectionSources?.slice(0, Math.floor(length / 2));
  return withinReply({ ...reply, attribution: { ...attribution, connectionSources } });
}
