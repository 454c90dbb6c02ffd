import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { buildCatalogue } from './catalogue.js';
import { fetchCatalogue } from './remote-catalogue.js';

/** As Anthropic describes its models. */
const described = (id: string) => ({ type: 'model', id, display_name: id, max_input_tokens: 1e6, max_tokens: 200_000 });

test('a model newer than this program thinks, and answers at the length that its provider names, however long the list', async () => {
  const server = createServer(({ url = '' }, response) => {
    const { searchParams } = new URL(url, 'http://localhost');
    const data = Array.from({ length: 30 }, (_, index) => described(`claude-new-${index}`));
    response.end(JSON.stringify({ data: data.slice(0, Number(searchParams.get('limit') ?? 20)) }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  const models = await fetchCatalogue('anthropic-messages', `http://127.0.0.1:${port}`, 'key');
  expect(models).toHaveLength(30);
  const known = buildCatalogue('anthropic', models).find(({ id }) => id === 'claude-new-29');
  expect(known).toMatchObject({ reasoning: true, contextWindow: 1e6, maxTokens: 200_000 });
});
