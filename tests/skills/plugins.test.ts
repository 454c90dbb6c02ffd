import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { serveTheWeb } from '../../src/skills/plugins/web-access/web.fixture.js';
import { Workbench } from '../execution/workbench.js';

const extension = `export default (session) => session.registerTool({
  name: 'tell_weather',
  label: 'Weather',
  description: 'Tells the weather.',
  parameters: { type: 'object', properties: {} },
  execute: async () => ({ content: [{ type: 'text', text: 'Rain.' }] }),
});
`;

test('an agent uses the tools of the packages that it has selected, and no others', async () => {
  const web = await serveTheWeb({ '/page': [200, { 'content-type': 'text/html' }, '<h1>Roses</h1><p>Are red.</p>'] });
  const bench = await Workbench.open({ http_proxy: web, no_proxy: '127.0.0.1,localhost' });
  const { application, provider } = bench;
  const source = join(application.directory, 'weather');
  await mkdir(join(source, 'extensions'), { recursive: true });
  await writeFile(join(source, 'package.json'), '{"type":"module"}');
  await writeFile(join(source, 'extensions/weather.js'), extension);

  expect(await application.refusal('pi.plugins.install', { source })).toMatchObject({
    code: 'INVALID_REQUEST',
    invalidParameters: ['idempotencyKey'],
  });
  const { id } = await application.ask('pi.plugins.install', { source }, 'weather-1');
  await vi.waitFor(async () => {
    expect(await application.ask('pi.plugins.inspect', { id })).toMatchObject({ status: 'installed', enabled: true });
  });
  const { plugins } = await application.ask('global.resources.catalog', {});
  expect(plugins.map((plugin) => plugin.source)).toEqual([source, 'npm:@ulmira/web-access@1.0.0']);

  const resourceSelection = { tools: [], skills: [], connections: [], plugins: plugins.map((plugin) => plugin.id) };
  const { id: agentId } = await application.ask('agents.create', { name: 'Outside', resourceSelection }, 'outside');
  provider.call('tell_weather');
  provider.call('web_fetch', { url: 'http://example.com/page' });
  provider.call('web_fetch', { url: 'http://127.0.0.1/' });
  provider.say('Done.');
  expect(await bench.say('Look outside.', agentId)).toMatchObject({ status: 'succeeded', outputPreview: 'Done.' });
  const results = provider.requests.at(-1)?.messages.flatMap(({ role, text }) => (role === 'tool' ? [text] : []));
  expect(results).toEqual(['Rain.', 'Roses\n\nAre red.', expect.stringContaining('127.0.0.1 is refused')]);

  provider.say('Hello.');
  await bench.say('Hello?');
  expect(provider.requests.at(-1)?.tools).not.toContain('web_fetch');
});
