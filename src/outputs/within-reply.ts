import { JSON_PAYLOAD_BUDGET } from '../contracts/limits.js';
import type { OutputAttributionSchema } from '../contracts/outputs/output-result.js';
import { jsonBytes } from '../contracts/request.js';

interface Attributed {
  readonly attribution?: OutputAttributionSchema | null | undefined;
}

/** A file may draw on more accounts than a reply can name. Then they are left out; the manifest keeps them. */
export function withinReply<Reply extends Attributed>(reply: Reply): Reply {
  if (!reply.attribution?.connectionSources || jsonBytes(reply) <= JSON_PAYLOAD_BUDGET) return reply;
  const { connectionSources: _, ...attribution } = reply.attribution;
  return { ...reply, attribution };
}
