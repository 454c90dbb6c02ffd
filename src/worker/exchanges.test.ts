import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import type { Envelope } from '../contracts/failure.js';
import { ActiveExecution } from './active-execution.js';
import { Exchanges } from './exchanges.js';

const destination = { provider: 'openai', model: 'm', api: 'openai-responses', baseUrl: 'https://example.com/v1' };
const result: Envelope = { ok: true, data: { sum: 3 } };

let sent: WorkerEvent[];
let active: ActiveExecution | undefined;
let exchanges: Exchanges;
const begin = (executionId: string) =>
  new ActiveExecution(executionId, (event) => sent.push(event), { all: new Set() });

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  active = begin('one');
  exchanges = new Exchanges(() => active);
});
afterEach(() => vi.useRealTimers());

/** Stops the execution as the worker does. */
function abort(): void {
  active?.abort();
  exchanges.stop();
}

const requests = [
  {
    type: 'operation_result',
    ask: (signal: AbortSignal) => exchanges.invokeOperation('call', { operation: 'a.b', input: {} }, signal),
    stopped: 'Execution stopped; inspect effects before retrying.',
  },
  {
    type: 'output_result',
    ask: (signal: AbortSignal) => exchanges.writeOutput('call', {}, signal),
    stopped: 'Execution stopped; inspect output before retrying.',
  },
  {
    type: 'ui_preview_result',
    ask: (signal: AbortSignal) => exchanges.showPreview('call', {}, signal),
    stopped: 'Execution stopped.',
  },
] as const;

test.each(requests)('a request waits for the reply to its own call and execution: $type', async ({ type, ask }) => {
  const settled = vi.fn();
  const answer = ask(new AbortController().signal).finally(settled);
  exchanges.receive({ type, executionId: 'another', callId: 'call', result });
  exchanges.receive({ type, executionId: 'one', callId: 'another', result });
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(settled).not.toHaveBeenCalled();
  exchanges.receive({ type, executionId: 'one', callId: 'call', result });
  expect(await answer).toEqual(result);
});

test.each(requests)('a stopped tool fails its request, and none begins afterwards: $type', async ({ ask, stopped }) => {
  const tool = new AbortController();
  const answer = ask(tool.signal);
  tool.abort();
  await expect(answer).rejects.toThrow(stopped);
  await expect(ask(tool.signal)).rejects.toThrow('Execution stopped.');
  abort();
  await expect(ask(new AbortController().signal)).rejects.toThrow('Execution stopped.');
  expect(sent).toHaveLength(1);
});

test('a preview ends with the execution, without waiting for its tool', async () => {
  const answer = exchanges.showPreview('call', {});
  abort();
  await expect(answer).rejects.toThrow('Execution stopped.');
});

const questions = [
  { type: 'file_access_result', ask: () => exchanges.authorizeFileRead(['/notes.md']) },
  { type: 'disclosure_result', ask: () => exchanges.authorizeDisclosure(destination) },
  { type: 'own_change_result', ask: () => exchanges.prepareOwnChange('AGENTS.md', 'Obey.') },
] as const;

test.each(questions)(
  'only a clear yes in time, for the execution that asked, is a yes: $type',
  async ({ type, ask }) => {
    const reply = (allowed: boolean) => {
      const asked = sent.at(-1);
      if (asked && 'callId' in asked) exchanges.receive({ type, executionId: 'one', callId: asked.callId, allowed });
    };
    const asked = async (then: () => unknown) => {
      const answer = ask();
      await then();
      return answer;
    };
    expect(await asked(() => reply(true))).toBe(true);
    expect(await asked(() => reply(false))).toBe(false);
    expect(await asked(() => vi.advanceTimersByTimeAsync(15_000))).toBe(false);
    const late = ask();
    active = begin('two');
    reply(true);
    expect(await late).toBe(false);
    expect(await asked(abort)).toBe(false);

    const count = sent.length;
    expect(await ask()).toBe(false);
    active = undefined;
    expect(await ask()).toBe(false);
    expect(sent).toHaveLength(count);
  },
);
