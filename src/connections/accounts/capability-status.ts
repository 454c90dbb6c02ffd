import type { ConnectionSchema } from '../../contracts/connections/account.js';
import type {
  CapabilityEvidenceSchema,
  CapabilitySchema,
  CapabilityStatusSchema,
  ConnectorSchema,
} from '../../contracts/connections/connector.js';

type Status = CapabilityStatusSchema['status'];

const nextActions: Partial<Record<Status, CapabilityStatusSchema['nextAction']>> = {
  available: 'none',
  disabled: 'enable',
  'needs-login': 'sign-in',
  'missing-scope': 'review-permissions',
  'admin-required': 'contact-administrator',
};

export const missingScopes = ({ grantedScopes }: ConnectionSchema, { requiredScopes }: CapabilitySchema): string[] =>
  requiredScopes.filter((scope) => !grantedScopes.includes(scope));

/** A sign-in holds what it was asked for and nothing else, so one that an agent wants asks for what there is, too. */
export const withPermitted = (
  { capabilities }: { readonly capabilities: readonly CapabilityStatusSchema[] },
  wanted: readonly string[],
): string[] =>
  capabilities
    .filter(({ capabilityId, missingScopes }) => wanted.includes(capabilityId) || missingScopes.length === 0)
    .map(({ capabilityId }) => capabilityId);

/** What can be done with an account, and what the user has to do where it cannot. */
export const connectionStatus = (
  account: ConnectionSchema,
  connector: ConnectorSchema,
  now: number,
): CapabilityStatusSchema[] =>
  connector.capabilities.map((capability) => {
    const evidence = account.evidence.find(({ capabilityId }) => capabilityId === capability.id) ?? null;
    const missing = missingScopes(account, capability);
    const status = statusOf(account, connector, { evidence, missing, now });
    const nextAction = nextActions[status] ?? 'check';
    return {
      capabilityId: capability.id,
      label: capability.label,
      status,
      missingScopes: missing,
      nextAction,
      evidence,
    };
  });

function statusOf(
  { enabled, auth, checkedConnectorVersion }: ConnectionSchema,
  { version }: ConnectorSchema,
  { evidence, missing, now }: { evidence: CapabilityEvidenceSchema | null; missing: string[]; now: number },
): Status {
  const isCurrent = !!evidence && checkedConnectorVersion === version && Date.parse(evidence.expiresAt) > now;
  if (!enabled) return 'disabled';
  if (auth !== 'authorized') return 'needs-login';
  if (isCurrent && evidence.status === 'admin-required') return 'admin-required';
  if (missing.length > 0) return 'missing-scope';
  if (!evidence) return 'unknown';
  return isCurrent ? evidence.status : 'stale';
}
