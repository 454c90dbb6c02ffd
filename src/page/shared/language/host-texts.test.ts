import { expect, test } from 'vitest';
import { systemDefinitions } from '../../../agents/system-agents.js';
import { DesktopStatusSchema } from '../../../contracts/desktop/desktop.js';
import { executionState } from '../../../contracts/executions/execution-history.js';
import { errorMetadata } from '../../../contracts/failure.js';
import { ThinkingLevelSchema, tierPurpose } from '../../../contracts/models/provider.js';
import { knownTools, labelsOfOperations } from '../../../worker/activity-labels.js';
import { zhTW } from './zh-tw/index.js';

test('what the host says and screens translate is in the catalogue to the letter', () => {
  const texts: readonly string[] = [
    ...Object.values(tierPurpose),
    ...ThinkingLevelSchema.options,
    ...executionState.options,
    ...DesktopStatusSchema.shape.notificationStatus.options,
    errorMetadata.PROVIDER_CREDENTIAL_MISSING.message,
    errorMetadata.PROVIDER_CREDENTIAL_REJECTED.message,
    ...systemDefinitions.map(({ purpose }) => purpose),
    ...[...knownTools.values()].flatMap(({ labels = [] }) => labels),
    ...[...labelsOfOperations.values()].flat(),
  ];
  expect(texts.filter((text) => !zhTW.has(text))).toEqual([]);
});
