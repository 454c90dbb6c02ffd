import { useState } from 'react';
import { ask, type Bridge } from '../../shared/bridge.js';
import { useAct } from '../../shared/use-act.js';
import type { CreatedAccount } from './read-created-account.js';

type Action = 'enabling' | 'checking' | 'configuring';

/** What the user does about an account, always as it is on the screen. */
export function useCreatedAccount(api: Bridge, { account, draft }: CreatedAccount, refresh: () => Promise<unknown>) {
  const { busy, error, notice, act } = useAct<Action>();
  const [last, setLast] = useState<Action>();
  const { id, revision: expectedRevision, enabled } = account;

  const run = (action: Action, work: () => Promise<string | undefined>) => {
    setLast(action);
    return act(
      action,
      async () => {
        const told = await work();
        await refresh();
        return told;
      },
      'Could not update this integration.',
    );
  };
  return {
    busy,
    /** How an action went, for the place that it was begun from. */
    outcomeOf: (action: Action) => (action === last ? { error, notice } : {}),
    enable: () =>
      run('enabling', async () => {
        const { definition, revision, hash } = draft;
        await ask(api, 'connectors.validate', { id: definition.id });
        await ask(api, 'connectors.activate', { id: definition.id, expectedRevision: revision, hash, confirm: true });
        return 'Integration enabled. Connect your account next.';
      }),
    check: () =>
      run('checking', async () => {
        const { capabilities } = await ask(api, 'connections.check', { id });
        return capabilities.every(({ status }) => status === 'available')
          ? 'Service check recorded. Verify target access and your actual task through Guided setup.'
          : 'Some capabilities need a target-specific trial or recovery. Inspect Guided setup for the remaining steps.';
      }),
    toggle: () =>
      run('configuring', async () => {
        await ask(api, 'connections.configure', { id, expectedRevision, enabled: !enabled });
        return undefined;
      }),
    disconnect: () =>
      run('configuring', async () => {
        await ask(api, 'connections.disconnect', { id, expectedRevision });
        return undefined;
      }),
  };
}
