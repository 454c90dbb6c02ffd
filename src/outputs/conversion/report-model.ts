import type { ChatImageSchema } from '../../contracts/executions/attachments.js';
import type { EffectiveProfile, ModelRuns } from '../../contracts/executions/model-runs.js';
import type { Providers } from '../../models/service.js';

export interface ReportModel {
  /** Gives the whole answer. What belongs together has one target, by which it can be stopped. */
  generate(
    targetId: string,
    prompt: string,
    profile: EffectiveProfile,
    images: readonly ChatImageSchema[],
  ): Promise<string>;
  cancel(targetId: string): Promise<void>;
  /** Whether account data may go to the model. */
  mayHearOfAccounts(profile: EffectiveProfile): Promise<boolean>;
}

/** A report of 60,000 Chinese characters, each line of it quoted as JSON. */
const MAX_ANSWER_BYTES = 400_000;

export const reportModel = (runs: ModelRuns, catalog: Pick<Providers['catalog'], 'destination'>): ReportModel => ({
  async generate(id, prompt, profile, images) {
    const target = { id, name: 'Report Converter', kind: 'ask' as const };
    try {
      const { outcome, text } = await runs.run({ target, prompt, profile, images, maxTextBytes: MAX_ANSWER_BYTES });
      if (outcome.status === 'succeeded') return text;
      const advice = 'Check the selected High model and credentials.';
      throw new Error(`Report Converter could not complete the request (${outcome.status}). ${advice}`);
    } finally {
      runs.removeTarget(id);
    }
  },
  cancel: (id) => runs.cancelTarget(id),
  mayHearOfAccounts: async ({ provider, model }) => (await catalog.destination(provider, model)) !== null,
});
