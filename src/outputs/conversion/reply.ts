import { z } from 'zod';
import { text } from '../../contracts/text.js';
import { plainCheck } from './plain-check.js';

const AgentReportReply = z.strictObject({
  status: z.enum(['converted', 'declined']),
  message: text(1, 4_000),
  html: text(0, 60_000).nullable(),
});

export type ReportReply =
  { status: 'declined'; message: string } | { status: 'converted'; message: string; html: string };

export function parseReportReply(answer: string): ReportReply {
  const { status, message, html } = plainCheck(AgentReportReply, recordIn(answer));
  if (status === 'declined') return { status, message };
  if (html && /<body[\s>]/i.test(html)) return { status, message, html };
  throw new Error('The conversion Agent did not return a complete HTML report.');
}

/** Models put words around their record, fences too, and real line feeds into its texts. */
function recordIn(answer: string): unknown {
  const start = answer.search(/\{\s*"/);
  const record = answer.slice(start, answer.lastIndexOf('}') + 1);
  try {
    return JSON.parse(record.replace(/"[^"\\]*(?:\\.[^"\\]*)*"/gs, escaped));
  } catch {
    throw new Error('The model answered without a report. Convert the file again, or choose another High model.');
  }
}

const escaped = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are looked for
  text.replace(/[\u0000-\u001f]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`);
