import type { ModelProfileSchema, ModelTierSchema } from '../../../contracts/models/provider.js';
import { ask, type Bridge } from '../bridge.js';
import { t } from '../language/translate.js';
import type { Input, OperationId } from '../operations.js';
import { pagesOf } from '../read-pages.js';
import { FieldFault } from './field-fault.js';

type Change<Id extends OperationId, Extra = unknown> = { operation: Id; input: Input<Id> & Extra };

/** What one section of a settings dialog wants to have changed. A profile is folded into the settings. */
export type SettingChange =
  Change<'agents.update'> | Change<'settings.update'> | Change<'provider.configure', { tier: ModelTierSchema }>;

const MAX_QUERY_CHARS = 80;

/** One write for all changes, so that either all of them hold or none. Later ones win. Throws what the user is told. */
export async function saveChanges(api: Bridge, changes: readonly SettingChange[]): Promise<void> {
  const agentUpdates = changes.filter((change) => change.operation === 'agents.update');
  const [first] = agentUpdates;
  if (first) {
    const patch = Object.assign({}, ...agentUpdates.map(({ input }) => input.patch));
    await ask(api, 'agents.update', { ...first.input, patch });
  } else if (changes.length) {
    await ask(api, 'settings.update', await settingsPatch(api, changes));
  }
}

async function settingsPatch(api: Bridge, changes: readonly SettingChange[]): Promise<Input<'settings.update'>> {
  const { modelProfiles } = await ask(api, 'settings.get', {});
  const patch: Input<'settings.update'> = {};
  for (const { operation, input } of changes) {
    if (operation === 'settings.update') Object.assign(patch, input);
    if (operation !== 'provider.configure') continue;
    const { tier, setDefault, ...fields } = input;
    if (setDefault) patch.defaultTier = tier;
    if (!Object.keys(fields).length) continue;
    const profiles = patch.modelProfiles ?? modelProfiles;
    const profile = { ...profiles[tier], ...fields };
    if (fields.provider || fields.model) await requireModel(api, profile, tier);
    patch.modelProfiles = { ...profiles, [tier]: profile };
  }
  return patch;
}

/** The host finds parts of an id, in pages. Only the whole id counts. */
async function requireModel(api: Bridge, { provider, model }: ModelProfileSchema, tier: string): Promise<void> {
  const search = { provider, query: model.slice(0, MAX_QUERY_CHARS), limit: 50 };
  for await (const page of pagesOf(api, 'provider.models', search)) if (page.models.includes(model)) return;
  throw new FieldFault(`${tier}-model`, t('The selected model is not available.'));
}
