import { expect, test } from 'vitest';
import { issueTexts } from '../../../agents/readiness/resource-issues.js';
import { systemDefinitions } from '../../../agents/store/system-agents.js';
import type { SetupEvidence } from '../../../connections/connectors/setups/setup-evidence.js';
import { blockedView, setupView } from '../../../connections/connectors/setups/setup-view.js';
import { vopraConnector } from '../../../connections/vopra/connector.js';
import { builtInTools } from '../../../contracts/agents/tools.js';
import { APPLICATION_CONNECTION_NOTICE } from '../../../contracts/connections/access.js';
import { databaseConnectors } from '../../../contracts/connections/database.js';
import { mailConnector } from '../../../contracts/connections/mail.js';
import type { ConnectionSetupSchema } from '../../../contracts/connections/setups.js';
import { DesktopStatusSchema } from '../../../contracts/desktop/desktop.js';
import { executionState } from '../../../contracts/executions/execution-history.js';
import { errorMetadata } from '../../../contracts/failure.js';
import { registry } from '../../../contracts/families.js';
import { ThinkingLevelSchema, tierPurpose } from '../../../contracts/models/provider.js';
import { screens } from '../../screens.js';
import { zhTW } from './zh-tw/index.js';

/** What the stages of a guide say, however far it has come. */
function setupTexts(): string[] {
  const blockers = ['account-unavailable', 'agent-unavailable', 'workspace-changed'] as const;
  const setup = { state: 'complete', resultFingerprint: 'f', skippedResult: false } as ConnectionSetupSchema;
  const views = [false, true].flatMap((isDone) => {
    const account = { connectorAvailable: isDone, pluginEnabled: isDone };
    const passed = { signedIn: isDone, checked: isDone, prepared: isDone, fingerprint: 'f', account };
    return [false, true].map((isOther) => {
      const result = { resultExecutionId: 'e', skippedResult: isOther };
      const evidence = { ...passed, accessApproved: isOther } as unknown as SetupEvidence;
      return setupView({ ...setup, ...result }, evidence, undefined);
    });
  });
  const all = [...views, ...blockers.map((blocker) => blockedView(setup, blocker))];
  return all.flatMap(({ stages }) => stages.flatMap(({ label, state, detail }) => [label, state, detail]));
}

test('what the host says and screens translate is in the catalogue to the letter', () => {
  const texts: readonly string[] = [
    ...Object.values(tierPurpose),
    ...ThinkingLevelSchema.options,
    ...executionState.options,
    ...DesktopStatusSchema.shape.notificationStatus.options,
    errorMetadata.PROVIDER_CREDENTIAL_MISSING.message,
    errorMetadata.PROVIDER_CREDENTIAL_REJECTED.message,
    ...Object.values(issueTexts),
    APPLICATION_CONNECTION_NOTICE,
    ...setupTexts(),
    ...[mailConnector, vopraConnector, ...databaseConnectors].flatMap(({ capabilities }) =>
      capabilities.map(({ label }) => label),
    ),
    ...systemDefinitions.map(({ purpose }) => purpose),
    ...builtInTools.flatMap(({ title, description, labels }) => [title, description, ...(labels ?? [])]),
    ...[...registry.operations.values()].flatMap(({ labels = [] }) => labels),
  ];
  expect(texts.filter((text) => !zhTW.has(text))).toEqual([]);
});

test('every tab and dialog has a name in each language', () => {
  const names = screens.flatMap(({ tab, dialogs = {} }) => [
    ...(tab ? [tab.label] : []),
    ...Object.values(dialogs).map(({ title }) => title),
  ]);
  expect(names.filter((name) => !zhTW.has(name))).toEqual([]);
});
