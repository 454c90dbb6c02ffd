import { type AnalysisSchema, TraceEventSchema } from '../../contracts/executions/analysis.js';
import { type KeptText, KeptTextSchema, keepTexts, readKept } from '../../formats/kept-texts.js';

/** A shorter text takes less room than what stands for it. */
const MIN_KEPT_CHARS = 256;
/** The list of events grows with each step of a run, and is written each time. */
const MIN_KEPT_LIST_CHARS = 8_192;

type StoredEvent = Omit<TraceEventSchema, 'data'> & ({ readonly data: string } | { readonly kept: KeptText });

/** The trace as a record has it: what requests and answers have in common with earlier ones is kept once. */
interface StoredTrace extends Omit<AnalysisSchema, 'events'> {
  /** Some of the events tell of written files. */
  readonly hasOutputs?: true;
  readonly events: readonly StoredEvent[] | KeptText;
}

/** An event never changes, and its record is saved again and again. */
const stored = new WeakMap<TraceEventSchema, StoredEvent>();

export async function storedTrace(directory: string, { events, ...trace }: AnalysisSchema): Promise<StoredTrace> {
  const fresh = events.filter((event) => !stored.has(event));
  const long = fresh.filter(({ data }) => data.length >= MIN_KEPT_CHARS);
  const kept = await keepTexts(
    directory,
    long.map(({ data }) => JSON.stringify(data)),
  );
  const references = new Map(long.map((event, index) => [event, kept[index]]));
  for (const event of fresh) {
    const { data, ...rest } = TraceEventSchema.parse(event);
    const reference = references.get(event);
    stored.set(event, { ...rest, ...(reference ? { kept: reference } : { data }) });
  }

  const list = events.flatMap((event) => stored.get(event) ?? []);
  const text = JSON.stringify(list);
  const [whole] = text.length >= MIN_KEPT_LIST_CHARS ? await keepTexts(directory, [text]) : [];
  const hasOutputs = events.some(({ kind }) => kind === 'output');
  return { ...trace, ...(hasOutputs && { hasOutputs }), events: whole ?? list };
}

const LOST = '[This evidence is not on the disk any more.]';

/** Gives back what was stored, also by earlier releases, which wrote each text out. What is lost says so. */
export async function restoredTrace(directory: string, trace: Record<string, unknown>): Promise<unknown> {
  const { hasOutputs: _known, events, ...rest } = trace;
  const list = Array.isArray(events) ? events : await keptList(directory, events);
  if (!list) return { ...rest, events: [], truncated: true };
  const long = list.filter((event) => 'kept' in event);
  const references = long.map(({ kept }) => KeptTextSchema.parse(kept));
  const texts = await readKept(directory, references);
  for (const [index, event] of long.entries()) {
    const text = texts[index];
    delete event.kept;
    Object.assign(event, text === undefined ? { data: LOST, truncated: true } : { data: JSON.parse(text) });
  }
  return { ...rest, events: list };
}

async function keptList(directory: string, kept: unknown): Promise<Record<string, unknown>[] | undefined> {
  const [text] = await readKept(directory, [KeptTextSchema.parse(kept)]);
  return text === undefined ? undefined : JSON.parse(text);
}
