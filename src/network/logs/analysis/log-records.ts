import { z } from 'zod';
import type { ParsedLine } from './event.js';
import { withTag } from './log-lines.js';
import { embeddedMessage, fromPriority } from './message-parts.js';

const optionalText = z.string().optional().catch(undefined);
const LogRecord = z.object({
  Message: z.string(),
  Appname: optionalText,
  Hostname: optionalText,
  Timestamp: optionalText,
  Severity: z.int().min(0).max(7).optional().catch(undefined),
  Priority: z.unknown().optional(),
});

/** The records that the vopra service gives, each as JSON text. */
export function recordTexts(text: string): string[] {
  const records: unknown = JSON.parse(text);
  if (!Array.isArray(records)) throw new Error('Collected records are no list.');
  return records.map((record) => JSON.stringify(record));
}

export function parseRecord(raw: string): ParsedLine {
  const { data } = LogRecord.safeParse(JSON.parse(raw));
  if (!data) return { raw, parseState: 'invalid', message: raw };
  const { Message: message, Appname, Hostname: hostname, Timestamp: upstreamTimestampText, Severity } = data;
  const importance = { ...fromPriority(data.Priority), ...(Severity !== undefined && { severity: Severity }) };
  const app = Appname || undefined;
  return {
    raw,
    parseState: 'parsed',
    app,
    hostname: hostname || undefined,
    upstreamTimestampText,
    ...importance,
    ...(embeddedMessage(app, message) ?? withTag(app, message)),
  };
}
