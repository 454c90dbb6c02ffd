import { z } from 'zod';
import type {
  ResultItemSchema,
  ResultPageSchema,
  ResultReadSchema,
  ResultSaveSchema,
} from '../../contracts/executions/results.js';
import { Refusal } from '../../contracts/operation.js';
import { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { type UiPreview, UiPreviewSchema } from '../../contracts/outputs/ui-preview.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { listPage } from '../../kernel/pages.js';
import { textMap } from '../../kernel/records.js';
import type { OutputPlace, OutputStore } from '../../outputs/service.js';
import type { AgentPreviews } from '../published-results.js';
import { ExecutionJson } from '../records/execution-json.js';
import type { ExecutionRecords } from '../records/execution-records.js';
import { type AgentFolders, accessOwner, ownerOf } from '../records/record-file.js';
import { resultItems, type Saves } from './result-items.js';
import { savedPreview } from './saved-preview.js';

const MAX_PREVIEWS = 100;
const MAX_BYTES = 2 ** 20;

export interface SessionResultsOptions {
  readonly agents: AgentFolders;
  readonly records: Pick<ExecutionRecords, 'findShown'>;
  readonly outputs: Pick<OutputStore, 'write'>;
  readonly outputPlace: () => OutputPlace;
}

/**
 * The result cards of conversations: what agents have shown without saving it stays beside the execution, and becomes a
 * file when the user wants it, once.
 */
export class SessionResults implements AgentPreviews {
  /** In the order in which they were shown last. */
  readonly #previews = new ExecutionJson<readonly UiPreview[]>('previews.json', {
    schema: z.array(UiPreviewSchema).max(MAX_PREVIEWS),
    initial: () => [],
    maxBytes: MAX_BYTES,
  });
  readonly #saves = new ExecutionJson<Saves>('result-saves.json', {
    schema: textMap(OutputWriteResultSchema),
    initial: () => new Map(),
    maxBytes: MAX_BYTES,
  });
  readonly #saving = new KeyedQueue();

  constructor(private readonly options: SessionResultsOptions) {}

  async capture(agentId: string, executionId: string, preview: UiPreview): Promise<void> {
    await this.options.agents.access(agentId, {}, (agent) =>
      this.#previews.revise(agent, executionId, (previews) => {
        const others = previews.filter(({ id }) => id !== preview.id);
        if (others.length < MAX_PREVIEWS) return [...others, preview];
        throw new Refusal('AGENT_INVALID', `An execution can show at most ${MAX_PREVIEWS} previews.`);
      }),
    );
  }

  /** `sessionId` is the conversation that the agent is in. */
  async read({ offset, ...selection }: ResultReadSchema, sessionId: string | null): Promise<ResultPageSchema> {
    const { record, previews, saves } = await this.#data(selection, sessionId);
    const { items, omitted } = resultItems(record, previews, saves);
    const page = listPage(items, { offset, limit: 1 }, (item): ResultItemSchema => item);
    return { items: page.items, nextOffset: page.nextOffset, ...(omitted > 0 && { omitted }) };
  }

  /** Repeated after a failure or the end of the application, it finds the file that is there already. */
  async save(
    { previewId, ...selection }: ResultSaveSchema,
    sessionId: string | null,
  ): Promise<OutputWriteResultSchema> {
    const { executionId } = selection;
    return this.#saving.run(JSON.stringify([executionId, previewId]), async () => {
      const { record, agent, previews, saves } = await this.#data(selection, sessionId);
      const saved = saves.get(previewId);
      if (saved) return saved;
      const preview = previews.find(({ id }) => id === previewId);
      if (!preview) throw new Refusal('AGENT_NOT_FOUND', 'Preview was not found in this execution.');

      const { requestId, ...file } = savedPreview(executionId, preview);
      const { connectionSources = [] } = record;
      const output = await this.options.outputs.write(
        this.options.outputPlace(),
        { mode: 'override', ...file },
        {
          requestId,
          attribution: {
            source: 'user',
            agentId: null,
            executionId: null,
            ...(connectionSources.length > 0 && { connectionSources }), // it shows the data of these accounts all the same
          },
        },
      );
      await accessOwner(this.options.agents, agent, () =>
        this.#saves.revise(agent, executionId, (current) => new Map(current).set(previewId, output)),
      );
      return output;
    });
  }

  async #data({ agentId, executionId }: Omit<ResultSaveSchema, 'previewId'>, sessionId: string | null) {
    const record = await this.options.records.findShown(executionId);
    const { target, sessionId: ownSession } = record.outcome;
    if (target.id !== agentId || sessionId === null || ownSession !== sessionId) {
      throw new Refusal('AGENT_CONFLICT', 'Result belongs to another conversation.');
    }
    const agent = ownerOf(record);
    const [previews, saves] = await Promise.all([
      this.#previews.read(agent, executionId),
      this.#saves.read(agent, executionId),
    ]);
    return { record, agent, previews, saves };
  }
}
