import type { ResultItemSchema, ResultPageSchema } from '../../../contracts/executions/results.js';
import { HostRefusal } from '../../shared/bridge.js';
import { sideBySide } from '../../shared/side-by-side.js';
import type { ChatMessage } from '../store/chat-message.js';
import { ChatFailure } from './chat-failure.js';

const MAX_PAGES = 200;
/** The host reads the whole record of an execution for each. */
const AT_ONCE = 4;

type ReadResults = (executionId: string, offset: number) => Promise<ResultPageSchema>;
type Results = Required<Pick<ChatMessage, 'outputs' | 'previews'>>;

/** What the executions of a conversation have shown and written. */
export class RetainedResults {
  /** Of executions that are over. A preview may still be saved, and is then a file. */
  readonly #final: Map<string, Results>;
  /** Some of the results are missing. */
  isIncomplete = false;

  constructor(
    private readonly read: ReadResults,
    earlier?: RetainedResults,
  ) {
    this.#final = new Map(earlier ? earlier.#final : []);
  }

  /** The latest message of each execution gets all its results. */
  addTo(messages: readonly ChatMessage[]): Promise<ChatMessage[]> {
    return sideBySide(
      messages,
      async (message) => {
        const { role, executionId, executionStatus, resultOwner } = message;
        if (role !== 'assistant' || !executionId || resultOwner === false) return message;
        const known = this.#final.get(executionId);
        if (known) return { ...message, ...known };
        const { isWhole, ...results } = await this.#resultsOf(executionId);
        const isFinal = isWhole && executionStatus !== 'running' && results.previews.length === 0;
        if (isFinal) this.#final.set(executionId, results);
        if (!isWhole) this.isIncomplete = true;
        return { ...message, ...results };
      },
      AT_ONCE,
    );
  }

  async #resultsOf(executionId: string): Promise<Results & { isWhole: boolean }> {
    const items: ResultItemSchema[] = [];
    let isWhole = true;
    try {
      let offset: number | null = 0;
      for (let pages = 0; offset !== null; pages++) {
        if (pages === MAX_PAGES) throw new ChatFailure(tooLarge);
        const page: ResultPageSchema = await this.read(executionId, offset);
        items.push(...page.items);
        if (page.omitted) isWhole = false;
        offset = page.nextOffset;
      }
    } catch (error) {
      if (!(error instanceof HostRefusal)) throw error;
      isWhole = false; // one damaged record must not hide the whole conversation
    }
    return {
      isWhole,
      outputs: items.flatMap((item) => (item.kind === 'output' ? item.output : [])),
      previews: items.flatMap((item) => (item.kind === 'preview' ? item.preview : [])),
    };
  }
}

const tooLarge = 'Result history is too large to load. Inspect the execution for remaining results.';
