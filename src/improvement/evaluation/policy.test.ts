import { expect, test } from 'vitest';
import type { OperationRequest } from '../../executions/service.js';
import { staysWithin } from './policy.js';

test.each<[operation: string, input: object, isAllowed: boolean]>([
  ['settings.update', { workspaceName: 'Fixture' }, true],
  ['settings.update', { workspaceName: 'Fixture', defaultTier: 'high' }, false],
  ['provider.status', {}, true],
  ['provider.models', {}, true],
  ['provider.key.save', {}, false],
  ['provider.auth.status', {}, false],
  ['evaluations.plan', {}, false],
  ['vopra.cli.run', {}, false],
  ['agents.create', { name: 'Writer', bash: false, inputs: [] }, true],
  ['agents.create', { name: 'Writer', bash: true }, false],
  ['agents.create', { name: 'Writer', inputs: ['/home'] }, false],
  ['agents.create', { name: 'Writer', coding: { projectDirectory: '/home' } }, false],
  ['agents.create', { name: 'Writer', coding: null }, true],
  ['agents.update', { agentId: 'a', patch: { name: 'Writer' }, bash: true }, true],
  ['agents.update', { agentId: 'a', patch: { bash: true } }, false],
  ['agents.import.preview', { path: '/home/a' }, false],
  ['agents.export', { path: '/home/a' }, false],
  ['skills.library.import', { source: '/home/a.md' }, false],
  ['skills.library.list', {}, true],
  ['resources.write', { inputs: ['/home'] }, true],
])('in a copy, an agent that is tried asks for %s with %j: %s', (operation, input, isAllowed) => {
  const ask = () => staysWithin({ operation, input } as OperationRequest);
  if (isAllowed) expect(ask).not.toThrow();
  else expect(ask).toThrow("Outside this isolated evaluation's declared effects.");
});
