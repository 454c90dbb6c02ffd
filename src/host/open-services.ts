import { PI_VERSION } from '@ulmira/pi-runtime/version';
import { AgentStore } from '../agents/agent-store.js';
import { APPLICATION_NAME } from '../contracts/application.js';
import type { Shell } from '../desktop/shell.js';
import type { Disposal } from '../kernel/disposal.js';
import { openProviders } from '../models/providers.js';
import { openWebPage } from '../platform/opener.js';
import { KeychainSecrets } from '../platform/secrets.js';
import type { SettingsStore } from '../settings/settings-store.js';
import { createOperations, type Operations } from './composition.js';
import { closeRuntime, openRuntime } from './open-runtime.js';
import { cannotStartWithout } from './start-error.js';

export interface ServiceParts {
  readonly store: SettingsStore;
  readonly shell: Shell;
  readonly version: string;
}

/** The second half of the start: everything that answers requests. */
export async function openServices(
  directory: string,
  parts: Disposal,
  { store, shell, version }: ServiceParts,
): Promise<Operations> {
  const agents = parts.own('agents', new AgentStore(() => store.workspace()), (agents) => agents.settled());
  await agents.bootstrap().catch(cannotStartWithout('agents'));

  const secrets = new KeychainSecrets(APPLICATION_NAME);
  const { environment, ...providers } = await openProviders(directory, secrets, openWebPage);
  parts.own('model sign-in', providers.codexAuth, (signIn) => signIn.dispose());
  const runtime = await openRuntime(directory, {
    store,
    agents,
    credentials: environment,
    publish: (event) => shell.executionEvent(event),
  });
  parts.own('executions', runtime, closeRuntime);
  shell.service?.follow(runtime);

  const { platform, arch } = process;
  return createOperations({
    store,
    status: { version, platform, arch, runtime: 'pi-sdk' },
    agents,
    ...providers,
    runtime,
    runtimeVersion: PI_VERSION,
    publishAgentState: (event) => shell.agentStateChanged(event),
    desktop: shell.service,
  });
}
