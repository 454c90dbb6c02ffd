import { effectiveConnectionSelection } from '../../../contracts/connections/account-selection.js';
import type { Data } from '../../shared/operations.js';

/** A connected account as one agent can use it. */
export interface TaskAccount
  extends Pick<Data<'connections.list'>['connections'][number], 'id' | 'connectorId' | 'label' | 'accountEmail'> {
  /** The settings of the agent allow the account. */
  readonly connectorEnabled: boolean;
  /** The account can be used now. */
  readonly available: boolean;
}

/** Runs get it by themselves. */
const isShared = ({ connectorId }: TaskAccount): boolean => connectorId === 'vopra';

/** Without the accounts that nobody chooses. */
export const choosable = (ids: readonly string[], rows: readonly TaskAccount[]): string[] =>
  ids.filter((id) => !rows.some((row) => row.id === id && isShared(row)));

export interface TaskAccounts {
  readonly accounts: readonly TaskAccount[];
  /** What the next run will use. */
  readonly selected: readonly string[];
  /** The services with several accounts to choose from. */
  readonly services: readonly string[];
  /** One of the `services` has no account yet. */
  readonly isUndecided: boolean;
  /** A selected account cannot be used, and no other one takes its place. */
  readonly isMissing: boolean;
}

/** How things stand when the user has chosen these accounts. */
export function accountsOfTask(rows: readonly TaskAccount[], chosen: readonly string[]): TaskAccounts {
  const accounts = rows.filter((row) => !isShared(row) && (row.connectorEnabled || chosen.includes(row.id)));
  const usable = rows.filter(({ available }) => available);
  const bindings = usable.map(({ id }) => ({ connectionId: id, capabilities: [] }));
  const selected = choosable(effectiveConnectionSelection(rows, bindings, chosen), rows);

  const ofService = (service: string) => accounts.filter(({ connectorId }) => connectorId === service);
  const services = [...new Set(accounts.map(({ connectorId }) => connectorId))].filter((service) => {
    const candidates = ofService(service).filter(({ id, available }) => available || chosen.includes(id));
    return candidates.length > 1 && candidates.some(({ available }) => available);
  });
  return {
    accounts,
    selected,
    services,
    isUndecided: services.some((service) => !ofService(service).some(({ id }) => selected.includes(id))),
    isMissing: selected.some((id) => !usable.some((row) => row.id === id)),
  };
}
