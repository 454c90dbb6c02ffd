import { expect, onTestFinished, test, vi } from 'vitest';
import type { Message } from '../types.js';
import { type ExtensionApi, ExtensionRunner } from './runner.js';

const user = (content: string): Message => ({ role: 'user', content, timestamp: 0 });

test('handlers run in order, and each sees what the one before put in place', async () => {
  const runner = new ExtensionRunner();
  runner.on('context', async ({ messages }) => ({ messages: [...messages, user('first')] }));
  runner.on('context', () => {});
  runner.on('context', ({ messages }) => ({ messages: [...messages, user('second')] }));
  const { messages } = await runner.emit('context', { messages: [] });
  expect(messages.map((message) => message.content)).toEqual(['first', 'second']);
});

test('a failing handler is reported and passed over, but one that refuses a request stops it', async () => {
  const failures: unknown[] = [];
  const runner = new ExtensionRunner();
  runner.bind({ onError: (failure) => failures.push(failure) });
  await runner.load('guard.ts', (api) => {
    api.on('context', () => Promise.reject(new Error('broken')));
    api.on('before_provider_request', () => {
      throw new Error('not to this address');
    });
  });
  expect(await runner.emit('context', { messages: [] })).toEqual({ messages: [] });
  expect(failures).toEqual([{ path: 'guard.ts', event: 'context', error: 'broken' }]);
  const request = { payload: {}, model: { id: 'm' } as never };
  await expect(runner.emit('before_provider_request', request)).rejects.toThrow('not to this address');
});

test('an extension that fails to load leaves nothing behind', async () => {
  const runner = new ExtensionRunner();
  const tool = { name: 'half', label: '', description: '', parameters: {}, execute: async () => ({ content: [] }) };
  const loading = runner.load('half.ts', async (api) => {
    api.registerTool(tool);
    api.on('context', () => ({ messages: [user('half')] }));
    throw new Error('no key');
  });
  await expect(loading).rejects.toThrow('no key');
  expect(runner.tools).toEqual([]);
  expect(await runner.emit('context', { messages: [] })).toEqual({ messages: [] });
});

test('an extension that never finishes loading is left out, whatever it still does', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const runner = new ExtensionRunner();
  const add = async (api: ExtensionApi) => {
    api.on('context', () => ({ messages: [user('late')] }));
    await new Promise((resolve) => setTimeout(resolve, 60_000));
    api.on('context', () => ({ messages: [user('later')] }));
  };
  const loading = runner.load('slow.ts', add);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await loading).toBe('late');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await runner.emit('context', { messages: [] })).toEqual({ messages: [] });
});
