import { isAmong } from '../../contracts/catalogue.js';
import { VOPRA_CONNECTION_ID } from '../../contracts/connections/account.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import type { Envelope } from '../../contracts/failure.js';
import type { DataOf, IdThatChanges } from '../../contracts/families.js';
import { isRecord } from '../../contracts/json.js';
import { Refusal } from '../../contracts/operation.js';
import { abilityOf, nameOf } from '../../traces/service.js';
import type { Asking } from './asking.js';
import { sourcesOfRun } from './sources.js';

type Fields = Readonly<Record<string, unknown>>;
type Named = (input: Fields, asking: Asking, reply: Fields) => readonly unknown[];

const byId: Named = ({ id }) => [id];

/** What stands in a reply beside each text that the request writes for other agents. Before the answer, `reply` is empty. */
const written: { readonly [Id in IdThatChanges<'shared' | 'task'>]: Named } = {
  'connections.creation.start': byId,
  'connections.creation.update': byId,
  'connections.setup.start': ({ id, task }) => [id, task], // the window quotes the task alone
  'connectors.save': ({ definition }) => [(definition as Fields).id],
  'agents.groups.save': ({ change }) => [isRecord(change) && change.name && nameOf(change.name)],
  'agents.create': (_input, _asking, { id }) => [id && nameOf(id)],
  'syslog.catalog': ({ rule }) => {
    const { id, eventType, extends: known } = (rule ?? {}) as Fields;
    return [id, known === undefined && eventType]; // of its own making
  },
  'syslog.save': (_input, { run }, { path }) => [run.id, path], // a receipt begins with the run
};

/**
 * Names the texts of an agent: how lists call it and what they say it is for, or what it says of its abilities, which changes
 * with its work.
 */
const ofAgent: Named = ({ agentId }, asking) => {
  if (asking.operation === 'agents.capabilities.update') return [abilityOf(agentId)];
  const isListed = asking.operation !== 'agents.update' || asking.sets('name', 'purpose', 'defaultTask');
  return [isListed && nameOf(agentId)];
};

/** How the texts are named that the request writes for other agents; undefined when it writes none. */
function namesOf({ operation, contract }: Asking): Named | undefined {
  const changesTexts = contract?.changes === 'texts' && !isAmong(operation, ['resources']);
  return new Map<string, Named>(Object.entries(written)).get(operation) ?? (changesTexts ? ofAgent : undefined);
}

/** Has a request answered. What it writes for other agents holds from now on what its run knows of accounts. */
export async function leavingTraces(asking: Asking, call: () => Promise<Envelope>): Promise<Envelope> {
  await traceTexts(asking);
  const { contract, operation, services } = asking;
  const isOfLogs = isAmong(operation, ['syslog']); // which come from VOPRA themselves
  const sources = sourcesOfRun(asking).filter((source) => !isOfLogs || source.connectionId !== VOPRA_CONNECTION_ID);
  const names = namesOf(asking);
  const input = names && sources.length > 0 ? contract?.input.safeParse(asking.input).data : undefined;
  if (!names || !isRecord(input)) return call(); // which says what is wrong
  const textsOf = (reply: unknown) =>
    names(input, asking, isRecord(reply) ? reply : {}).filter((text) => typeof text === 'string');
  const place = isAmong(operation, ['connections', 'connectors']) ? 'application' : 'workspace';
  const answer = await services.traces.during(place, textsOf(undefined), sources, call);
  if (answer.ok) await services.traces.add(place, textsOf(answer.data), sources);
  return answer;
}

/** Another agent's texts now hold what this run has seen of connected accounts. No agent goes by what it says of itself. */
async function traceTexts({ contract, operation, input, run, services }: Asking): Promise<void> {
  const sources = run.agentContext?.connectionSources ?? [];
  if (contract?.changes !== 'texts' || operation === 'agents.capabilities.update') return;
  if (sources.length === 0 || typeof input.agentId !== 'string') return;
  const { id, directory } = await services.agents.get(input.agentId);
  await services.agents.recordResourceSources(id, directory, sources);
}

/** Refuses to look at a text, or to change it, whose account data the model of the run may not hear of. */
export async function refuseTracedText(asking: Asking): Promise<void> {
  if (asking.contract?.shows !== 'shared') return;
  const { earlierWork } = asking.services;
  const traced = await tracedTexts(asking, asking.input);
  const refusal = await earlierWork.refusalToHear(asking.run, [...traced.values()].flat());
  if (refusal) throw new Refusal('AGENT_PROTECTED', refusal);
}

/** Answers that have a way of their own to leave out what holds account data. */
const shortened: ReadonlyMap<string, (asking: Asking, data: unknown) => Promise<unknown>> = new Map([
  ['agents.specialists', withoutAbilities],
  ['output.list', withoutPrivateFiles],
]);

/** What the run gets to see of an answer. From now on it knows of the accounts whose data can be in that. */
export async function visibleAnswer(asking: Asking, answer: Envelope): Promise<Envelope> {
  const { run, services, contract, operation } = asking;
  const { agentContext: context } = run;
  if (!answer.ok || !context) return answer;
  const data = (await shortened.get(operation)?.(asking, answer.data)) ?? answer.data;
  const traced = await tracedTexts(asking, data);
  if (traced.size === 0) return { ok: true, data };
  if (!(await services.earlierWork.mayHear(run))) {
    const isKeptBack = (word: string) => notedAs(word, asking).some((text) => traced.has(text));
    return { ok: true, data: without(data, isKeptBack, isAmong(operation, composed)) };
  }
  context.hasHeardOfAccounts = true;
  // The assistants look at the names of all agents, whomever they then make or ask for their user.
  if (contract?.shows === 'names' && (await asking.speaksForUser())) return { ok: true, data };
  context.connectionSources = [...traced.values()].reduce(mergeConnectionSources, sourcesOfRun(asking));
  return { ok: true, data };
}

/** All agents look through the list of specialists, so it leaves out what those say of themselves after work with accounts. */
async function withoutAbilities({ services }: Asking, data: unknown): Promise<unknown> {
  const { specialists = [] } = data as Partial<DataOf<'agents.specialists'>>;
  const traced = await services.traces.among(new Set(specialists.map(({ id }) => abilityOf(id))));
  if (traced.size === 0) return data;
  const shown = specialists.map(({ capability, ...agent }) =>
    traced.has(abilityOf(agent.id)) ? agent : { ...agent, capability },
  );
  return { ...(data as object), specialists: shown };
}

/** The name of a published file can hold account data as the file does. The folders of agents are called by ids. */
async function withoutPrivateFiles({ run, services }: Asking, data: unknown): Promise<unknown> {
  const { outputDirectory: configured, workspaceDirectory: workspace } = run;
  if (!workspace || (await services.earlierWork.mayHear(run))) return data;
  const { entries = [] } = data as Partial<DataOf<'output.list'>>;
  const named = entries.flatMap(({ path }) => (/^agents(?:\/[^/]+)?$/.test(path) ? [] : path));
  const hidden = await services.outputs.pathsOfAccounts({ workspace, configured }, named);
  return hidden.length > 0
    ? { ...(data as object), entries: entries.filter(({ path }) => !hidden.includes(path)) }
    : data;
}

const noTexts: ReadonlyMap<string, ConnectionBindingsSchema> = new Map();

/** The texts named in an answer that hold account data. */
async function tracedTexts(asking: Asking, value: unknown): Promise<typeof noTexts> {
  const { contract, services } = asking;
  if (contract?.shows !== 'names' && contract?.shows !== 'shared') return noTexts;
  const found = await services.traces.among(new Set(wordsIn(value).flatMap((word) => notedAs(word, asking))));
  if (found.size === 0) return found;
  const active = services.connections.connectors().map(({ id }) => id); // the user has read these, and lets all use them
  return new Map([...found].filter(([text]) => !active.includes(text)));
}

/** Where agents make up the names of texts, a name can hold account data, too. */
const composed = ['connectors', 'syslog.catalog', 'agents.groups.list', 'agents.groups.save'] as const;

/** What a word of an answer is noted as. A receipt begins with the run that has saved, and large evidence has several files. */
function notedAs(word: string, { contract, operation }: Asking): readonly string[] {
  if (operation === 'agents.capabilities.read') return [abilityOf(word), nameOf(word)]; // its purpose, until it says more
  if (contract?.shows === 'names') return [nameOf(word)];
  return [word.replace(/^([0-9a-f-]{36}):.*$/s, '$1').replace(/-\w+-\d+\.json$/, '.json')];
}

const wordsIn = (value: unknown): string[] => {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(wordsIn) : [];
};

/** Leaves at most the name of what is kept back. */
function without(value: unknown, isKeptBack: (word: string) => boolean, isNameToo: boolean): unknown {
  if (Array.isArray(value)) return value.map((entry) => without(entry, isKeptBack, isNameToo));
  if (!isRecord(value)) return value;
  const entries = Object.entries(value);
  const name = entries.find(([, word]) => typeof word === 'string' && isKeptBack(word));
  if (name) return Object.fromEntries([...(isNameToo ? [] : [name]), ['leftOut', LEFT_OUT]]);
  return Object.fromEntries(entries.map(([key, entry]) => [key, without(entry, isKeptBack, isNameToo)]));
}

const LEFT_OUT =
  'This holds data of connected accounts, which goes only to a model behind HTTPS. The user can choose another model profile for this Agent.';
