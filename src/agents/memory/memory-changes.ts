import type { MemoryForgetSchema, MemorySaveSchema } from '../../contracts/agents/memory.js';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import type { AgentRequestContext } from '../../contracts/call.js';
import { sha256 } from '../../kernel/json.js';
import { refuseCredentials } from './credentials.js';
import { LEGACY_KEY } from './legacy-decisions.js';
import { type MemorySchema, renderedMemory } from './memory-file.js';

const MAX_ENTRIES = 50;
const MAX_RENDERED_BYTES = 16_000;
const MAX_ENTRY_BYTES = 2 ** 20;
const MAX_EVENTS = 200;

/** The run whose agent asks for a change. */
export type AskingRun = Pick<AgentRequestContext, 'executionId' | 'connectionSources'>;

/** The memory with one entry written. An entry that is replaced keeps its place. */
export function withSaved(memory: MemorySchema, request: MemorySaveSchema, run?: AskingRun): MemorySchema {
  const { key, sourceQuote: quote } = request;
  const { executionId, connectionSources = [] } = run ?? {};
  const position = memory.entries.findIndex((entry) => entry.key === key);
  const earlier = memory.entries[position];
  const text = request.text ?? edited(earlier?.text, request.edits ?? []);
  if (text.trim() === '') throw invalid('Use forget to remove an entire memory entry.');
  refuseCredentials(text);
  if (Buffer.byteLength(text) > MAX_ENTRY_BYTES) throw invalid('Memory entry is too large.');

  const updatedAt = new Date().toISOString();
  const sawAccounts = connectionSources.length > 0 || (request.text === undefined && earlier?.source.sawAccounts);
  const source = { quote, ...(executionId !== undefined && { executionId }), ...(sawAccounts && { sawAccounts }) };
  const entry = { key, text, updatedAt, source };
  const entries = position < 0 ? [...memory.entries, entry] : memory.entries.with(position, entry);
  const own = entries.filter((kept) => kept.key !== LEGACY_KEY);
  if (entries.length > MAX_ENTRIES || Buffer.byteLength(renderedMemory(own)) > MAX_RENDERED_BYTES) {
    throw invalid('Memory is full. Consolidate existing entries before adding more.');
  }
  return revised({ ...memory, entries }, { action: 'save', key, executionId, hash: sha256(text) });
}

export function withoutForgotten(
  memory: MemorySchema,
  { key }: MemoryForgetSchema,
  executionId?: string,
): MemorySchema {
  const entries = memory.entries.filter((entry) => entry.key !== key);
  const skipsImport = key === LEGACY_KEY && memory.legacyImport === 'rejected';
  if (entries.length === memory.entries.length && !skipsImport) {
    throw invalid('Memory key was not found. Read memory before forgetting it.');
  }
  const legacyImport = key === LEGACY_KEY ? 'skipped' : memory.legacyImport;
  return revised({ ...memory, legacyImport, entries }, { action: 'forget', key, executionId });
}

/** Each edit applies to what the one before it has left. */
function edited(current: string | undefined, edits: NonNullable<MemorySaveSchema['edits']>): string {
  if (current === undefined) throw invalid('Read an existing entry before editing it.');
  return edits.reduce((text, { oldText, newText }) => {
    const start = text.indexOf(oldText);
    if (start < 0 || start !== text.lastIndexOf(oldText)) {
      throw conflict('Memory edit must match exactly once; read current text.');
    }
    return text.slice(0, start) + newText + text.slice(start + oldText.length);
  }, current);
}

function revised(
  memory: MemorySchema,
  { executionId, ...event }: Omit<MemorySchema['events'][number], 'revision' | 'at'>,
): MemorySchema {
  const revision = memory.revision + 1;
  const noted = { revision, at: new Date().toISOString(), ...event, ...(executionId !== undefined && { executionId }) };
  return { ...memory, revision, events: [...memory.events, noted].slice(-MAX_EVENTS) };
}
