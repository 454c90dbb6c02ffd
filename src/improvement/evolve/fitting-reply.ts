import type { ImprovementEvolvedSchema } from '../../contracts/improvement/evolution.js';
import type { LightweightScoreboardReportSchema } from '../../contracts/improvement/scoreboard.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';

const LONG_TEXT = 200;

/**
 * The reply with marks in place of evidence that does not fit, the largest first. There is room left for the proposal, and
 * for what becomes of it: nothing is stored whose reply could not be sent.
 */
export function fittingReply(reply: ImprovementEvolvedSchema): ImprovementEvolvedSchema {
  const { mutated, summary, changedResources } = reply;
  const room = JSON_PAYLOAD_BUDGET - (mutated ? 2 * (700 + jsonBytes(summary) + jsonBytes(changedResources)) : 0);
  if (jsonBytes(reply) <= room) return reply;
  const short = { ...reply, signals: structuredClone(reply.signals) };
  let excess = jsonBytes(short) - room;
  const texts = longTexts(short.signals).sort((left, right) => right.bytes - left.bytes);
  for (const { holder, key, bytes } of texts) {
    if (excess <= 0) return short;
    const mark = `[${bytes} bytes left out]`;
    holder[key] = mark;
    excess -= bytes - jsonBytes(mark);
  }
  const signals = Object.entries(short.signals).map(([name, signal]) => ({ name, bytes: jsonBytes(signal) }));
  for (const { name, bytes } of signals.sort((left, right) => right.bytes - left.bytes)) {
    if (excess <= 0) return short;
    const mark = { left_out: `${bytes} bytes` };
    short.signals[name] = mark;
    excess -= bytes - jsonBytes(mark);
  }
  if (excess <= 0) return short;
  const { scoreboardBefore, scoreboardAfter } = short;
  return { ...short, scoreboardBefore: briefly(scoreboardBefore), scoreboardAfter: briefly(scoreboardAfter) };
}

interface LongText {
  readonly holder: Record<string, unknown>;
  readonly key: string;
  readonly bytes: number;
}

function longTexts(value: unknown): LongText[] {
  if (typeof value !== 'object' || value === null) return [];
  const holder = value as Record<string, unknown>;
  return Object.entries(holder).flatMap(([key, part]) =>
    typeof part === 'string' && part.length > LONG_TEXT ? [{ holder, key, bytes: jsonBytes(part) }] : longTexts(part),
  );
}

/** An agent can have hundreds of broken skills, and there is a note on each. */
function briefly(report: LightweightScoreboardReportSchema): LightweightScoreboardReportSchema {
  const { instructionAndSkillHygiene: hygiene, ...others } = report.dimensions;
  const [first = '', ...more] = hygiene.notes;
  const notes = more.length > 0 ? [first, `${more.length} more notes left out.`] : [first];
  return { ...report, dimensions: { ...others, instructionAndSkillHygiene: { ...hygiene, notes } } };
}
