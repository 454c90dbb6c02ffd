import { expect, test } from 'vitest';
import { scriptedModel } from '../../packages/pi-runtime/src/agent/scripted-session.fixture.js';
import { streamWith } from '../../packages/pi-runtime/src/providers/stream-model.js';
import { APIS } from '../../packages/pi-runtime/src/types.js';
import { startScriptedProvider } from './scripted-provider.js';

test.each(APIS)('%s: a request that a real provider refuses fails the test that has sent it', async (api) => {
  const provider = await startScriptedProvider();
  const baseUrl = api === 'mistral-conversations' ? provider.mistralUrl : provider.url;
  const stream = streamWith({ getAuth: async () => ({ auth: { apiKey: 'sk-test' } }) });
  const messages = [{ role: 'user' as const, content: 'Hello?', timestamp: 0 }];
  const told: (string | undefined)[] = [];
  const unknown = (payload: unknown) => ({ ...(payload as object), surprise: true });
  const byNobody = (payload: unknown) => JSON.parse(JSON.stringify(payload).replace('"user"', '"nobody"'));
  for (const onPayload of [unknown, byNobody]) {
    const asked = stream({ ...scriptedModel, api, baseUrl }, { systemPrompt: '', messages, tools: [] }, { onPayload });
    for await (const event of asked) if (event.type === 'done') told.push(event.message.errorMessage);
  }
  expect(told).toEqual([expect.stringMatching(/^400 .*surprise/), expect.stringMatching(/^400 .*role/)]);
  await expect(provider.close()).rejects.toThrow(/A provider would refuse this\.[\s\S]*surprise[\s\S]*role/);
});
