import { z } from 'zod';
import { PricingResultSchema } from '../../contracts/executions/pricing.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import { ExecutionJson } from '../records/execution-json.js';
import { type AgentFolders, accessOwner } from '../records/record-file.js';

export const MAX_PRICING_HISTORY_BYTES = 4 * 2 ** 20;

/** What checks of an execution's price have found, beside its record. */
export class SavedPrices {
  readonly #latest = new ExecutionJson('pricing.json', {
    schema: PricingResultSchema.nullable(),
    initial: () => null,
    maxBytes: 2 ** 20,
  });
  readonly #history = new ExecutionJson<readonly PricingResultSchema[]>('pricing-history.json', {
    schema: z.array(PricingResultSchema),
    initial: () => [],
    maxBytes: MAX_PRICING_HISTORY_BYTES,
  });

  constructor(private readonly agents: AgentFolders) {}

  readPricing(agent: AgentFolder, executionId: string): Promise<PricingResultSchema | null> {
    return this.#latest.read(agent, executionId);
  }

  async savePricing(owner: AgentFolder, executionId: string, result: PricingResultSchema): Promise<void> {
    await accessOwner(this.agents, owner, async (agent) => {
      await this.#history.revise(agent, executionId, (history) => [...history, result]);
      await this.#latest.revise(agent, executionId, () => result);
    });
  }
}
