import { randomUUID } from 'node:crypto';
import type { ConnectionSchema } from '../../contracts/connections/account.js';
import type { CapabilityEvidenceSchema, ConnectorSchema } from '../../contracts/connections/connector.js';
import { hasRepeats } from '../../contracts/identifiers.js';
import { ConnectionError } from '../errors.js';
import type { AccountChange } from './account-changes.js';
import { missingScopes } from './capability-status.js';

/** What agents may do with the account as it is signed in now: nothing when the approval is of an earlier sign-in. */
export function grantedCapabilities(account: ConnectionSchema, connector: ConnectorSchema | undefined): string[] {
  const { applicationGrant: grant, authorizationGeneration, enabled, auth } = account;
  if (!grant || grant.authorizationGeneration !== authorizationGeneration || !enabled || auth !== 'authorized')
    return [];
  return grant.capabilities.filter((id) => isPermitted(account, connector, id));
}

/** Whether the connector has the capability and the sign-in its permissions. */
function isPermitted(account: ConnectionSchema, connector: ConnectorSchema | undefined, capabilityId: string): boolean {
  const capability = connector?.capabilities.find(({ id }) => id === capabilityId);
  return !!capability && missingScopes(account, capability).length === 0;
}

/** The user lets all agents use these capabilities. */
export function approved(
  account: ConnectionSchema,
  connector: ConnectorSchema | undefined,
  capabilities: readonly string[],
  approvedAt: string,
): AccountChange {
  const isSound = capabilities.length > 0 && !hasRepeats(capabilities);
  const isPossible = capabilities.every((id) => isPermitted(account, connector, id));
  if (!account.enabled || account.auth !== 'authorized' || !isSound || !isPossible) {
    throw new ConnectionError('invalid-configuration');
  }
  return {
    applicationAccessManaged: true,
    applicationGrant: {
      id: randomUUID(),
      scope: 'all-agents-and-profiles',
      approvedAt,
      authorizationGeneration: account.authorizationGeneration,
      capabilities: [...capabilities],
    },
  };
}

/** What a check has found replaces what earlier ones found of the same capabilities. */
export function checkedAccount(
  account: ConnectionSchema,
  connector: ConnectorSchema | undefined,
  found: CapabilityEvidenceSchema[],
  now: number,
): AccountChange {
  if (!connector) throw new ConnectionError('connector-unavailable');
  const ids = found.map(({ capabilityId }) => capabilityId);
  const isSound =
    account.enabled &&
    account.auth === 'authorized' &&
    !hasRepeats(ids) &&
    found.every(
      ({ capabilityId, status, checkedAt }) =>
        connector.capabilities.some(({ id }) => id === capabilityId) &&
        Date.parse(checkedAt) <= now &&
        (status !== 'available' || isPermitted(account, connector, capabilityId)),
    );
  if (!isSound) throw new ConnectionError('invalid-evidence');
  const known = account.checkedConnectorVersion === connector.version ? account.evidence : [];
  return {
    evidence: [...known.filter(({ capabilityId }) => !ids.includes(capabilityId)), ...found],
    checkedConnectorVersion: connector.version,
  };
}
