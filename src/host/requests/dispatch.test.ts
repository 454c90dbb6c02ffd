import { expect, it, vi } from 'vitest';
import type { Call } from '../../contracts/call.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import { app } from '../../contracts/status.js';
import { createDispatch, type Gate } from './dispatch.js';

const call: Call = { userStarted: true, actsForUser: true, handoffSources: [] };

it('leads through all gates in their order, and no further than the one that refuses', async () => {
  const handle = vi.fn(async () => ({ version: '' }) as never);
  const passed: string[] = [];
  const gate =
    (name: string, refuses = false): Gate =>
    async (request) => {
      passed.push(name);
      request.input = { seen: name };
      if (refuses) throw new Refusal('EXECUTION_BUSY', name);
    };
  const services = [serve(app, { 'app.status': handle })];

  await createDispatch(services, [gate('first'), gate('second')])('app.status', {}, call);
  expect(passed.splice(0)).toEqual(['first', 'second']);
  const told = { ...call, sent: {}, refuse: expect.any(Function) };
  expect(handle).toHaveBeenCalledExactlyOnceWith({ seen: 'second' }, told);

  const closed = createDispatch(services, [gate('first'), gate('second', true), gate('third')]);
  await expect(closed('app.status', {}, call)).rejects.toThrow('second');
  expect(passed).toEqual(['first', 'second']);
  expect(handle).toHaveBeenCalledOnce();
});

it('refuses in the name of a service that lacks something', async () => {
  const dispatch = createDispatch([serve(app, new Refusal('CONNECTOR_UNAVAILABLE'))], []);
  await expect(dispatch('app.status', {}, call)).rejects.toMatchObject({ code: 'CONNECTOR_UNAVAILABLE' });
});
