import { bundles as family } from '../../contracts/agents/bundles.js';
import { serve } from '../../contracts/serve.js';
import { sha256 } from '../../kernel/json.js';
import type { SettingsStore } from '../../settings/service.js';
import type { AgentTransfer } from '../bundles/agent-transfer.js';

export interface BundleServices {
  readonly transfer: AgentTransfer;
  readonly store: Pick<SettingsStore, 'workspace'>;
}

export const bundleHandlers = ({ transfer, store }: BundleServices) =>
  serve(family, {
    'agents.export': (request) => transfer.export(request),
    'agents.import.preview': ({ path }) => transfer.preview(path),
    'agents.import': (request, { key }) =>
      transfer.import(request, key === undefined ? '' : sha256(`${store.workspace()}:${key}`)),
  });
