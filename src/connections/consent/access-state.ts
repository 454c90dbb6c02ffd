import {
  type AccessStep,
  accessGuidance,
  type connectionAccessStateSchema,
} from '../../contracts/connections/access.js';
import type { Accounts, InspectedConnection } from '../accounts/accounts.js';
import { ConnectionError } from '../errors.js';

/**
 * Whether agents can use these capabilities of an account. Without any, those that it was last asked to connect for, else
 * those that are approved, else all that there are.
 */
export function connectionAccessState(
  accounts: Pick<Accounts, 'inspect'>,
  id: string,
  requested?: readonly string[],
): connectionAccessStateSchema {
  const account = accounts.inspect(id);
  const { connectorAvailable, connectRequest, applicationGrant, authorizationGeneration, enabled, pluginEnabled } =
    account;
  const offered = account.capabilities.map(({ capabilityId }) => capabilityId);
  const capabilities = [
    ...new Set(requested ?? connectRequest?.capabilities ?? applicationGrant?.capabilities ?? offered),
  ];
  const isOffered = capabilities.length > 0 && capabilities.every((capability) => offered.includes(capability));
  if (connectorAvailable && !isOffered) throw new ConnectionError('invalid-configuration');

  const isCurrent = applicationGrant?.authorizationGeneration === authorizationGeneration;
  const granted = isCurrent ? (applicationGrant?.capabilities ?? []) : [];
  const missingApproval = capabilities.filter((capability) => !granted.includes(capability));
  const missingPermissions = capabilities.filter(
    (id) => account.capabilities.find(({ capabilityId }) => capabilityId === id)?.missingScopes.length !== 0,
  );
  const approved = isCurrent && capabilities.length > 0 && missingApproval.length === 0;
  const nextAction = nextStep(account, { lacksPermission: missingPermissions.length > 0, approved });
  return {
    authenticated: account.auth === 'authorized',
    approved,
    ready: nextAction === 'none',
    enabled,
    pluginEnabled,
    capabilities,
    missingPermissions,
    missingApproval,
    nextAction,
    guidance: accessGuidance[nextAction],
  };
}

function nextStep(
  { connectorAvailable, pluginEnabled, enabled, auth }: InspectedConnection,
  { lacksPermission, approved }: { lacksPermission: boolean; approved: boolean },
): AccessStep {
  if (!connectorAvailable) return 'unavailable';
  if (!pluginEnabled) return 'enable-integration';
  if (!enabled) return 'enable-connection';
  if (auth !== 'authorized') return 'sign-in';
  if (lacksPermission) return 'review-permissions';
  return approved ? 'none' : 'approve';
}
