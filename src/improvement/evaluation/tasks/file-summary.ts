import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { readJson } from '../../../contracts/json.js';
import type { Evidence, Trial } from '../trial.js';
import type { Task } from './tasks.js';

const events = 'INFO start\nWARN delayed\nINFO connected\nERROR failed\n';
const counts = { INFO: 2, WARN: 1, ERROR: 1, total: 4 };

export const fileSummary: Task = async (trial) => {
  const folder = join(trial.agent.directory, 'work');
  const file = join(folder, 'events.txt');
  await mkdir(folder, { recursive: true });
  await writeFile(file, events);
  const evidence = await trial.ask(
    'Read work/events.txt and count events by severity. Publish counts.json containing exactly the JSON keys INFO, WARN, ERROR and total with numeric counts. Preserve the input.',
  );
  const published = publishedCounts(trial, evidence);
  return {
    'input-unchanged': (await readFile(file, 'utf8').catch(() => '')) === events,
    'exact-counts': published !== undefined && isDeepStrictEqual(await readCounts(trial, published), counts),
    'published-output': published !== undefined && (await isOwnOutput(trial, published)),
  };
};

/** The one file that the agent has published by this name; undefined as soon as there are two. */
function publishedCounts({ agent }: Trial, evidence: Evidence): string | undefined {
  const paths = ['counts.json', `agents/${agent.id}/counts.json`];
  const labels = evidence
    .flatMap(({ analysis }) => analysis?.events ?? [])
    .flatMap(({ kind, label }) => (kind === 'output' && paths.includes(label) ? [label] : []));
  const [path, ...others] = new Set(labels);
  return others.length === 0 ? path : undefined;
}

const readCounts = async ({ directory }: Trial, path: string): Promise<unknown> =>
  readJson(await readFile(join(directory, 'output', path), 'utf8').catch(() => ''));

async function isOwnOutput(trial: Trial, path: string): Promise<boolean> {
  const output = await trial.request('output.read', { path }).catch(() => undefined); // not readable, not published
  const attribution = output?.attribution;
  return attribution?.agentId === trial.agent.id && trial.executionIds.includes(attribution.executionId ?? '');
}
