import type { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import { jsonBytes } from '../../../contracts/request.js';
import { sha256 } from '../../../kernel/json.js';
import { type Classification, classify } from '../catalogue/classify.js';
import { type CatalogEntry, catalog } from '../catalogue/listing.js';
import type { Pattern } from '../catalogue/pattern.js';
import { catalogVersion, rulesInForce } from '../catalogue/workspace-rule.js';
import { findCandidates, type SyslogCandidate } from './candidates.js';
import { eventIdOf, type ParsedLine, type SyslogEvent } from './event.js';
import { parseLine } from './log-lines.js';
import { parseRecord, recordTexts } from './log-records.js';

/** "lines": a log file. "records": what the vopra service gives. */
export interface LogInput {
  readonly form: 'lines' | 'records';
  readonly bytes: Uint8Array;
  /** Without an id, the bytes give one. */
  readonly sourceId?: string;
}

export interface SyslogAnalysis {
  readonly sourceId: string;
  /** The version of the rules that the events were tried on. */
  readonly libraryVersion: string;
  readonly events: readonly SyslogEvent[];
  readonly candidates: readonly SyslogCandidate[];
  readonly catalog: readonly CatalogEntry[];
}

export const MAX_INPUT_BYTES = 2 ** 21;

/** The same input and the same rules always give the same analysis. Throws for what is no log. */
export function analyse(input: LogInput, active: readonly CatalogRuleSchema[]): SyslogAnalysis {
  const { form, bytes, sourceId = `file-${sha256(bytes).slice(0, 40)}` } = input;
  if (bytes.length > MAX_INPUT_BYTES) throw new Error('A log can hold 2 MiB.');
  const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  const rules = rulesInForce(active);
  const libraryVersion = catalogVersion(active);
  const events: SyslogEvent[] = [];
  for (const [line, parsed] of parse(form, text)) {
    events.push({ id: eventIdOf(sourceId, line), line, ...judged(parsed, rules, libraryVersion) });
  }
  return { sourceId, libraryVersion, events, candidates: findCandidates(events, rules), catalog: catalog('', rules) };
}

function* parse(form: LogInput['form'], text: string): Generator<[line: number, ParsedLine]> {
  if (form === 'records') {
    for (const [index, raw] of recordTexts(text).entries()) yield [index + 1, parseRecord(raw)];
    return;
  }
  let parsed: ParsedLine | undefined;
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (line.trim() === '') continue;
    parsed = parseLine(line, parsed);
    yield [index + 1, parsed];
  }
}

/** What a kept event may take in a file of evidence, which must hold each one whole. */
const MAX_EVENT_BYTES = 200_000;

/** What is too large to be kept counts as unreadable: as a severe event it would have to be kept, and no review would end. */
function judged(parsed: ParsedLine, rules: readonly Pattern[], version: string): ParsedLine & Classification {
  const { raw, upstreamTimestampText } = parsed;
  const classification = classify(parsed, rules, version);
  const isSmall = raw.length < MAX_EVENT_BYTES / 20;
  if (isSmall || jsonBytes([raw, classification.attributes, upstreamTimestampText]) <= MAX_EVENT_BYTES) {
    return { ...parsed, ...classification };
  }
  const unread: ParsedLine = { raw, message: raw, parseState: 'invalid' };
  return { ...unread, ...classify(unread, rules, version) };
}
