import type { MemorySnapshot } from '../../contracts/agents/agent-context.js';
import type {
  MemoryForgetSchema,
  MemoryForgottenSchema,
  MemoryPageSchema,
  MemoryReadSchema,
  MemorySavedSchema,
  MemorySaveSchema,
} from '../../contracts/agents/memory.js';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import { entryAt } from '../../kernel/managed-path.js';
import { cutText } from '../../kernel/text.js';
import type { AgentStore } from '../store/agent-store.js';
import { refuseCredentials } from './credentials.js';
import { firstMemory } from './legacy-decisions.js';
import { type AskingRun, withoutForgotten, withSaved } from './memory-changes.js';
import { type MemorySchema, memoryFile, renderedMemory } from './memory-file.js';

/** What a page may take as JSON text. */
const MAX_PAGE_BYTES = 5_000;

/** What each agent remembers of its user's explicit wishes. No agent sees the memory of another. */
export class AgentMemory {
  readonly #file = memoryFile();

  constructor(private readonly agents: Pick<AgentStore, 'access'>) {}

  /** Where `mayHear` says no, what can hold account data is left out: not every model may hear of that. */
  async read(
    { agentId, offset, expectedRevision }: MemoryReadSchema,
    mayHear: () => Promise<boolean> = async () => true,
  ): Promise<MemoryPageSchema> {
    const { revision, legacyImport, entries } = await this.#revise(agentId, (memory) => memory);
    if (expectedRevision !== undefined && expectedRevision !== revision) {
      throw conflict('Memory changed; restart reading at offset 0.');
    }
    const open = entries.filter(({ source }) => !source.sawAccounts);
    const shown = open.length === entries.length || (await mayHear()) ? entries : open;
    return { agentId, revision, legacyImport, ...pageOf(renderedMemory(shown), offset) };
  }

  /** The first page, for the prompt of an execution. */
  async snapshot(agentId: string, mayHear: () => Promise<boolean>): Promise<MemorySnapshot> {
    const { revision, content, complete, legacyImport } = await this.read({ agentId, offset: 0 }, mayHear);
    return { revision, content, complete, legacyImport };
  }

  /** The user's own requests have no run. */
  async save(request: MemorySaveSchema, run?: AskingRun): Promise<MemorySavedSchema> {
    refuseCredentials(request.sourceQuote, request.text ?? '');
    const saved = await this.#change(request, (memory) => withSaved(memory, request, run));
    return { ...saved, action: 'saved' };
  }

  async forget(request: MemoryForgetSchema, executionId?: string): Promise<MemoryForgottenSchema> {
    refuseCredentials(request.sourceQuote);
    const left = await this.#change(request, (memory) => withoutForgotten(memory, request, executionId));
    return { ...left, action: 'forgotten' };
  }

  async #change(
    { agentId, key, expectedRevision }: MemoryForgetSchema,
    change: (memory: MemorySchema) => MemorySchema,
  ) {
    const { revision } = await this.#revise(agentId, (memory) => {
      if (memory.revision !== expectedRevision) {
        throw conflict('Memory changed. Read the latest revision before retrying.');
      }
      return change(memory);
    });
    return { agentId, revision, key };
  }

  /** The file begins with the first look at it, so that earlier decisions are taken over only once. */
  #revise(agentId: string, change: (memory: MemorySchema) => MemorySchema): Promise<MemorySchema> {
    return this.agents.access(agentId, {}, async (agent) => {
      if (!(await entryAt(await this.#file.path(agent)))) await this.#file.revise(agent, () => firstMemory(agent));
      return this.#file.revise(agent, change);
    });
  }
}

function pageOf(text: string, offset: number): { content: string; nextOffset: number; complete: boolean } {
  const splitsCharacter = offset > 0 && (text.codePointAt(offset - 1) ?? 0) > 0xffff;
  if (offset > text.length || splitsCharacter) {
    throw invalid('Invalid memory page offset.');
  }
  const content = cutText(text, { jsonBytes: MAX_PAGE_BYTES }, offset);
  const nextOffset = offset + content.length;
  return { content, nextOffset, complete: nextOffset === text.length };
}
