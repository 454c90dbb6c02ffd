import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { type ScriptedProvider, startScriptedProvider } from '../../../../tests/kit/scripted-provider.js';
import { DefaultResourceLoader } from '../resources/loader.js';
import { SessionManager } from '../session/manager.js';
import type { Tool } from '../types.js';
import { type AgentSessionOptions, createAgentSession } from './create-agent-session.js';
import { scriptedModel } from './scripted-session.fixture.js';

let folder: string;
let provider: ScriptedProvider;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'create-'));
  provider = await startScriptedProvider();
});
afterEach(async () => {
  await provider.close();
  rmSync(folder, { recursive: true });
});

const start = async (options: Partial<AgentSessionOptions> = {}) =>
  createAgentSession({
    model: { ...scriptedModel, baseUrl: provider.url },
    deredUrezuvo: { getAuth: async () => ({ auth: { apiKey: 'a-key' } }) },
    cwd: folder,
    ...options,
  });

describe('the tools of a session', () => {
  const named = (name: string, label = name): Tool => ({
    name,
    label,
    description: name,
    parameters: { type: 'object' },
    execute: async () => ({ content: [] }),
  });
  const own = [named('read', 'Our own'), named('report')];

  it.each<[string, Partial<AgentSessionOptions>, string[]]>([
    ['are all by default', {}, ['read', 'write', 'edit', 'ls', 'find', 'grep', 'bash', 'report', 'plug']],
    ['can be without those of this package', { noTools: 'builtin', tools: '*' }, ['read', 'report', 'plug']],
    ['can be some by name', { noTools: 'builtin', tools: ['report', 'ls'] }, ['report', 'ls']],
    ['can be all but some', { noTools: 'builtin', excludeTools: ['read', 'plug'] }, ['report']],
  ])('%s', async (_name, options, expected) => {
    const extensionFactories = [(api: { registerTool(tool: Tool): void }) => api.registerTool(named('plug'))];
    const resourceLoader = new DefaultResourceLoader({ cwd: folder, agentDir: folder, extensionFactories });
    await resourceLoader.reload();
    const { session } = await start({ customTools: own, resourceLoader, ...options });
    expect(session.agent.tools.map(({ name }) => name).sort()).toEqual(expected.sort());
    for (const tool of session.agent.tools) if (tool.name === 'read') expect(tool.label).toBe('Our own');
  });
});

it('hangs up when it is stopped, and shows the provider again what a saved conversation holds', async () => {
  const data = Buffer.from('not really a picture').toString('base64');
  const sessionManager = SessionManager.create(folder, folder);
  const { session } = await start({ sessionManager });
  provider.script([{ text: 'I see a' }, { silence: true }], [{ text: 'A cat.' }]);
  session.subscribe((event) => event.type === 'message_update' && session.abort());
  expect(await session.prompt('What is it?', { images: [{ type: 'image', data, mimeType: 'image/png' }] })).toBe(
    'aborted',
  );
  await provider.requests[0]?.closed;

  const reopened = SessionManager.create(folder, folder, { id: sessionManager.getSessionId() });
  const next = await start({ sessionManager: reopened });
  expect(await next.session.prompt('Well?')).toBe('stop');
  expect(provider.requests[1]?.messages.slice(1).map(({ text }) => text)).toEqual(['What is it?', 'I see a', 'Well?']);
  expect(JSON.stringify(provider.requests[1]?.body)).toContain(data);
});
