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
  const json = answer
    .trim()
    .replace(/^```(json)?\s*/, '')
    .replace(/\s*```$/, '');
  const { status, message, html } = plainCheck(AgentReportReply, JSON.parse(json));
  if (status === 'declined') return { status, message };
  if (html && /<body[\s>]/i.test(html)) return { status, message, html };
  throw new Error('The conversion Agent did not return a complete HTML report.');
}
