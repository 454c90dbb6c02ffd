import type { ConnectorSchema } from '../../contracts/connections/connector.js';

/** The one thing that an account of the vopra service can do: all. */
export const VOPRA_CAPABILITY = 'vopra.manage';

export const vopraConnector: ConnectorSchema = {
  id: 'vopra',
  pluginId: 'vopra',
  version: '1',
  label: 'VOPRA',
  capabilities: [
    {
      id: VOPRA_CAPABILITY,
      label: 'Inspect and manage network devices',
      requiredScopes: [VOPRA_CAPABILITY],
      access: 'write',
    },
  ],
};
