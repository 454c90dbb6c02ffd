import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';
import { found, PRICE_PAGE, publishPrices, usage } from './price-page.fixture.js';

const { rates } = found;

test('the price of a run is looked up once, and reused for runs like it', async () => {
  await publishPrices({ body: PRICE_PAGE });
  const { data, workers } = await openTestHost();
  const target = { id: 'dar-idovad', name: 'a', kind: 'agent' };
  const run = async () => {
    const { sessionId: expectedSessionId } = await data('agents.newSession', { agentId: target.id });
    const { id: executionId } = await data('execution.start', { target, prompt: 'Hi', expectedSessionId });
    await vi.waitFor(() => expect(workers[0]?.started.at(-1)).toMatchObject({ executionId }));
    const price = (refresh = false) => data('execution.pricing', { executionId, refresh });
    expect(await price(true)).toMatchObject({ status: 'unavailable', explanation: expect.stringMatching(/^Wait/) });
    workers[0]?.say({ type: 'usage', usage: usage() });
    workers[0]?.say({ type: 'completed' });
    await vi.waitFor(async () => expect(await data('execution.status', {})).toMatchObject({ status: 'succeeded' }));
    const checked = () =>
      vi.waitFor(async () => {
        const result = await price();
        expect(result.status).not.toBe('checking');
        return result;
      });
    return { executionId, price, checked };
  };
  const first = await run();
  expect(await first.price()).toMatchObject({ status: 'idle', explanation: 'Prices have not been checked.' });
  const refreshes = await Promise.all([first.price(true), first.price(true)]);
  expect(refreshes.map(({ status }) => status)).toEqual(['checking', 'checking']);
  await vi.waitFor(() => expect(workers[1]?.started).toHaveLength(1));
  const [, verifier, ...others] = workers;
  expect([others, verifier?.started[0]?.prompt]).toEqual([
    [],
    expect.stringContaining('SOURCE BEGIN\nlab $3 / $15\nSOURCE END'),
  ]);
  verifier?.say({ type: 'usage', usage: usage({ estimatedUSD: 1 }) });
  verifier?.say({ type: 'text', delta: `\`\`\`json\n${JSON.stringify(found)}\n\`\`\`` });
  verifier?.say({ type: 'completed' });
  const verified = { status: 'verified', rates, estimatedUSD: 10.5, sourceUrl: expect.stringMatching(/\d\/openai$/) };
  expect(await first.checked()).toMatchObject({ ...verified, cacheHit: false, verificationUsage: { estimatedUSD: 1 } });
  expect(verifier?.isKilled).toBe(true);

  const second = await run();
  await second.price(true);
  expect(await second.checked()).toMatchObject({ ...verified, cacheHit: true, verificationUsage: null });
  const history = await data('execution.inspect', { executionId: first.executionId, section: 'pricing' });
  expect(JSON.parse(history.content)).toMatchObject([verified]);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * 24 * 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await first.price()).toMatchObject({ status: 'idle', rates: null });
});
