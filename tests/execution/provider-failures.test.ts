import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { API_KEY, Workbench } from './workbench.js';

test('a provider that repeats the key in its refusal does not get it into anything that is kept', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const message = `Incorrect API key provided: ${API_KEY}.`;
  provider.fail(401, { body: { error: { message, type: 'invalid_request_error', code: 'invalid_api_key' } } });
  const rejected = await bench.say('Hello?');
  expect(rejected).toMatchObject({ status: 'failed', failure: { code: 'PROVIDER_CREDENTIAL_REJECTED' } });
  expect(JSON.stringify(rejected)).not.toContain(API_KEY);

  provider.say('Better.');
  expect(await bench.say('And now?')).toMatchObject({ status: 'succeeded' });

  const files = await readdir(application.directory, { recursive: true, withFileTypes: true });
  const kept = files.filter((entry) => entry.isFile());
  expect(kept.map(({ name }) => name)).toContain('record.json');
  for (const { parentPath, name } of kept) {
    expect((await readFile(join(parentPath, name))).includes(API_KEY), name).toBe(false);
  }
  expect(application.output).not.toContain(API_KEY);
});

test('a conversation that outgrows what a new account may send in a minute goes on', async () => {
  const bench = await Workbench.open();
  let allowance = 0;
  bench.provider.otherwise(({ body, messages }) => {
    const { length } = JSON.stringify(body);
    allowance ||= length + 15_000;
    const message = `Request too large for gpt-4.1 on tokens per min (TPM): Limit ${allowance}, Requested ${length}.`;
    if (length > allowance) return { status: 429, body: { error: { message, code: 'rate_limit_exceeded' } } };
    return [{ text: messages[0]?.text.startsWith('You keep the memory') ? 'We made a list.' : 'Done.' }];
  });
  for (const task of ['Add pears.', 'Add figs.', 'Add plums.', 'Add nuts.']) {
    expect(await bench.say(task + '.'.repeat(10_000))).toMatchObject({ status: 'succeeded', outputPreview: 'Done.' });
  }
  expect(JSON.stringify(bench.provider.requests.at(-1)?.body)).toContain('We made a list.');
});
