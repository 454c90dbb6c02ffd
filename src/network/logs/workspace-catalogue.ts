import type { CatalogInput, CatalogResponse, CatalogRuleSchema } from '../../contracts/network/syslog-rules.js';
import { Refusal } from '../../contracts/operation.js';
import { refused } from '../refusal.js';
import { act } from './catalogue/catalogue-actions.js';
import { activeRules, readState, writeState } from './catalogue/catalogue-state.js';
import type { Reviews } from './history/reviews.js';
import type { Run } from './run/run-keeper.js';

/** The rules that a workspace has of its own. */
export class WorkspaceCatalogue {
  constructor(private readonly reviews: Reviews) {}

  async activeRules(workspace: string): Promise<CatalogRuleSchema[]> {
    return activeRules(readState(await this.reviews.call('catalogState', [workspace])));
  }

  /** `run` is the analysis on whose events a rule is tried. */
  async act(workspace: string, input: CatalogInput, run: Run | undefined): Promise<CatalogResponse> {
    const stored = await this.reviews.call('catalogState', [workspace]);
    try {
      const { response, next } = await act(readState(stored), input, async (runId, request) => {
        if (!run) throw new Error('Available analysis is required');
        return run.ask('validate', [runId, request]);
      });
      const isKept = !next || (await this.reviews.call('putCatalogState', [workspace, stored, writeState(next)]));
      if (!isKept) throw new Error('Catalog changed; inspect and retry');
      return response;
    } catch (error) {
      throw error instanceof Refusal ? error : refused((error as Error).message || 'Catalog unavailable');
    }
  }
}
