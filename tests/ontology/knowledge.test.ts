/*
 * Checks what happens to knowledge after an agent has written it to the ontology: who gets to see
 * it, who may change it, which marks it leaves on a run, and whether it survives a killed process.
 * The first two tests script the model's turns and then read the last request, which shows what
 * the model was really told. The second also reads the execution record on disk for the
 * connections a run has drawn on. The last one leaves the model out, writes batches straight to
 * the application and compares the database file with the replies it got.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test, vi } from 'vitest';
import { piPaths } from '../../src/contracts/paths.js';
import { recordPath } from '../../src/formats/execution-files.js';
import { openWorkingHost } from '../connections/working-host.js';
import { Workbench } from '../execution/workbench.js';
import { startApplication } from '../kit/application.js';
import type { ScriptedProvider, Step } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';

const ask = (operation: string, input: object): Step[] => [{ call: 'ruruvevev', arguments: { operation, input } }];
const done: Step[] = [{ text: 'Done.' }];
/**
 * The last request repeats the conversation so far, so this also returns results from earlier
 * questions to the same agent. That is why the tests look at the end of the list.
 */
const answers = ({ requests }: ScriptedProvider) =>
  requests.at(-1)?.messages.flatMap(({ role, text }) => (role === 'tool' ? [text] : [])) ?? [];

const provenance = { source: 'mail 4711', quote: 'The pump of the Nordhaus moved to hall B in May.' };
const relation = (fromId: string, predicate: string, toId: string) => ({ fromId, predicate, toId, provenance });
/**
 * The pump is the centre: the hall and the seal change point to it, while it points to its
 * supplier. Finding all three from the pump means following relations in both directions. The note
 * about noise is linked to nothing.
 */
const learned = {
  entities: [
    {
      id: 'device:pump-7',
      kind: 'device',
      name: 'Nordhaus pump',
      aliases: [{ namespace: 'plant.tag', value: 'P-4007' }],
    },
    { id: 'site:hall-b', kind: 'site', name: 'Hall B' },
    { id: 'supplier:weir', kind: 'supplier', name: 'Weir & Sons', summary: 'Sends seals within a day.' },
    { id: 'sop:seal', kind: 'sop', name: 'Seal change', summary: 'Close valve 3 first.' },
    { id: 'note:noise', kind: 'note', name: 'Noise at night', summary: 'The neighbours complain after ten.' },
  ],
  relations: [
    relation('site:hall-b', 'MANAGES', 'device:pump-7'),
    relation('device:pump-7', 'SUPPLIED_BY', 'supplier:weir'),
    relation('sop:seal', 'APPLIES_TO', 'device:pump-7'),
  ],
};

test('what one agent learns from a text, another one knows when it is asked', async () => {
  const bench = await Workbench.open();
  const { provider } = bench;
  // Three turns: inspect the schema, write, close. The last tool answer is therefore the one to
  // the upsert.
  provider.script(ask('ontology.schema', { action: 'inspect', domain: 'flow' }), ask('ontology.upsert', learned), done);
  await bench.say('Remember this mail: the pump of the Nordhaus …', 'knowledge-curator');
  expect(answers(provider).at(-1)).toContain('"upsertedEntityIds":["device:pump-7"');

  // By another name of it, all that is known stands in the question.
  provider.script(done);
  // The alias was stored as `P-4007`, so the match must ignore case. No tool call is scripted
  // here; the facts have to be in the prompt before the model says anything.
  await bench.say('Is p-4007 loud?', 'knowledge-navigator');
  const { prompt = '' } = provider.requests.at(-1) ?? {};
  expect(prompt).toContain(
    '[Ontology context]\n{"routing":"Matched alias plant.tag:P-4007","root":{"id":"device:pump-7"',
  );
  // One text from each neighbour of the pump: the site's name, and the summaries of the supplier
  // and the seal change.
  for (const known of ['Hall B', 'Sends seals', 'Close valve 3 first.']) expect(prompt).toContain(known);

  // In other words, it finds the thing among the candidates. Later questions do not repeat them.
  provider.script(ask('ontology.traverse', { startEntityId: 'device:pump-7' }), done);
  await bench.say('Who could help with the machine that drips?', 'knowledge-navigator');
  // `slice(-2)` would show a second answer if there were one. A single entry proves that the
  // question about the alias needed no tool call.
  expect(answers(provider).slice(-2)).toEqual([expect.stringContaining('Sends seals within a day.')]);
  provider.script(done);
  await bench.say('Thanks!', 'knowledge-navigator');
  // The navigator has been asked three things by now. The catalog goes with the newest question,
  // even a mere thanks, and is gone from the one before; the first was matched by its alias and
  // never had one.
  const asked = provider.requests.at(-1)?.messages.filter(({ role }) => role === 'user') ?? [];
  const withCandidates = asked.map(({ text }) => text.includes('candidate catalog'));
  expect(withCandidates).toEqual([false, false, true]);

  // The navigator tries the same write that the curator was allowed, and then a schema change.
  // Both must be refused, since each would alter the ontology.
  provider.script(ask('ontology.upsert', learned), ask('ontology.schema', { action: 'register' }), done);
  await bench.say('Write that down.', 'knowledge-navigator');
  expect(answers(provider).slice(-2)).toEqual([
    expect.stringContaining('read-only ontology access'),
    expect.stringContaining('read-only'),
  ]);
});

test('knowledge of accounts stays away from models in the open, and marks the runs that hear of it', async () => {
  // Has to be set before the host opens, because programs started by the host inherit the
  // environment.
  vi.stubEnv('NODE_OPTIONS', `--import ${new URL('../kit/program-sources.mjs', import.meta.url).href}`);
  const host = await openWorkingHost();
  const { data, directory, home, provider, approve, begin, ended, revisionOf } = host;
  const path = join(home, 'library.db');
  // Opening creates an empty database file, which is enough: the query below selects a constant
  // and needs no table.
  new DatabaseSync(path).close();
  const { id } = await data('connections.create', {
    ...{ id: crypto.randomUUID(), connectorId: 'sql-sqlite', label: 'Library' },
    databaseConfiguration: { engine: 'sqlite', path },
  });
  await data('database.test', { id, expectedRevision: await revisionOf(id) });
  await approve(id, ['database.read']);
  const tools = ['ruruvevev'];
  const createAgent = (name: string, connections: readonly object[] = []) =>
    host.createAgent({
      name,
      ontologyAccess: 'read-write',
      resourceSelection: { tools, plugins: [], skills: [], connections },
    });
  const reader = await createAgent('Reader', [{ connectionId: id, capabilities: ['database.read'] }]);
  // Adds the closing turn itself, so callers pass only the tool calls. The record is read after
  // `ended`, when the run has finished and its folder is known. `said` holds all texts of the last
  // request, not just the tool answers.
  const run = async (agentId: string, ...steps: Step[][]) => {
    provider.script(...steps, done);
    const executionId = await begin(agentId, 'What is the word?');
    const { agentDirectory } = await ended(executionId);
    const record = JSON.parse(await readFile(recordPath(agentDirectory ?? '', executionId), 'utf8'));
    return {
      said: provider.requests.at(-1)?.messages.map(({ text }) => text) ?? [],
      sources: record.connectionSources,
    };
  };
  const word = { entities: [{ id: 'note:word', kind: 'note', name: 'The word', summary: 'It is magic.' }] };
  // The query and the upsert share one run. That is how the note comes to depend on the
  // connection, although its own text does not mention it.
  await run(
    reader,
    [{ call: 'database_query', arguments: { id, sql: "SELECT 'magic'" } }],
    ask('ontology.upsert', word),
  );

  const other = await createAgent('Other');
  const look = ask('ontology.resolve', { query: 'word' });
  const inherited = [{ connectionId: id, capabilities: ['database.read'] }];
  // This agent was given no connection and made no query. Merely reading the note marks its run
  // with the connection and capability that the note came from.
  expect(await run(other, look)).toEqual({
    said: expect.arrayContaining([expect.stringContaining('magic')]),
    sources: inherited,
  });

  // From here on the agents use a model at the provider's own address, which the refusal below
  // does not count as HTTPS. It comes after the runs that are meant to see the word.
  await writeModelsFile(piPaths(directory).agentDir, provider.url, [{ id: 'lab' }]);
  for (const agentId of [await createAgent('Third'), 'create-agent']) {
    const { said, sources = [] } = await run(agentId, look);
    expect(said.at(-1)).toContain('goes only to a model behind HTTPS');
    expect(said.join()).not.toContain('magic');
    // Nothing was disclosed, so nothing may be marked. A record without the field counts as an
    // empty list.
    expect(sources).toEqual([]);
  }
});

test('of a stream of batches that is killed, each is there whole or not at all', async () => {
  const application = await startApplication();
  // Outlives the rounds, so a batch confirmed in round 0 is looked for again after the kills of
  // rounds 1 and 2.
  const confirmed = new Set<string>();
  for (let round = 0; round < 3; round++) {
    // Between 5 and 44 batches go through before the kill is armed. With 5, batches 0 to 4 pass
    // and batch 5 sets the timer.
    let left = 5 + Math.floor(Math.random() * 40);
    for (let batch = 0; ; batch++) {
      const name = `${round}-${batch}`;
      const entities = Array.from({ length: 50 }, (_, n) => ({ id: `${name}:${n}`, kind: 'part', name }));
      // Not awaited on purpose: the signal lands up to about 10 ms later, while this batch or one
      // soon after it is being written. The loop goes on until a call fails.
      if (left-- === 0) setTimeout(() => application.signal('SIGKILL'), Math.random() * 10);
      const reply = await application.invoke('ontology.upsert', { entities });
      if (!reply.ok) break;
      confirmed.add(name);
    }
    await application.kill();
    await application.start();
    const file = new DatabaseSync(join(application.directory, '.ruravo', 'ontology.sqlite'));
    // All 50 entities of a batch share its name, so a group of any other size is a batch that was
    // torn apart.
    const batches = file.prepare('SELECT name, count(*) AS size FROM ontology_entities GROUP BY name').all();
    file.close();
    expect(batches.filter(({ size }) => size !== 50)).toEqual([]);
    const stored = new Set(batches.map(({ name }) => name));
    // Checked in one direction only. A batch may be stored without being confirmed, when the kill
    // falls between the write and the reply.
    expect([...confirmed].filter((name) => !stored.has(name))).toEqual([]);
  }
});
