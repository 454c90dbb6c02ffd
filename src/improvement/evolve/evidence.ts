import type { ConnectedAccounts } from '../../connections/service.js';
import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import type { ImprovementEvolveSchema } from '../../contracts/improvement/evolution.js';
import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';
import { Refusal } from '../../contracts/operation.js';
import type { ExecutionRecords } from '../../executions/service.js';
import { mayReview, type Reader, withoutTexts } from './account-data.js';
import { executionRecordToObservation } from './execution-observation.js';

export interface EvidenceServices {
  readonly accounts: Pick<ConnectedAccounts, 'disclosure'>;
  readonly records: Pick<ExecutionRecords, 'list' | 'find' | 'readSnapshot'>;
}

export interface Evidence {
  readonly observations: readonly EvolveObservationSchema[];
  /** The accounts whose data is in the evidence. */
  readonly sources: ConnectionBindingsSchema;
}

/** What the caller has seen of the agent, or else its runs: those that the request names, or the newest. */
export async function gatherEvidence(
  services: EvidenceServices,
  input: ImprovementEvolveSchema,
  reader: Reader,
): Promise<Evidence> {
  if (input.observations?.length) return { observations: input.observations, sources: [] };
  const evidence: Evidence[] = [];
  for (const id of await runsFor(services, input)) evidence.push(await evidenceOf(services, id, reader));
  return {
    observations: evidence.flatMap(({ observations }) => observations),
    sources: evidence.reduce<Evidence['sources']>((all, { sources }) => mergeConnectionSources(all, sources), []),
  };
}

async function runsFor({ records }: EvidenceServices, input: ImprovementEvolveSchema): Promise<Iterable<string>> {
  const { agentId, executionId, executionIds = [] } = input;
  const named = new Set([...(executionId ? [executionId] : []), ...executionIds]);
  if (named.size > 0) return named;
  const newest = await readable(records.list({ agentId, offset: 0 }));
  return newest?.executions.map(({ id }) => id) ?? [];
}

async function evidenceOf(services: EvidenceServices, id: string, reader: Reader): Promise<Evidence> {
  const { records } = services;
  const record = await readable(records.find(id));
  if (!record) return { observations: [], sources: [] };
  const told = await records.readSnapshot(id);
  const observation = executionRecordToObservation(record, told);
  const { connectionSources: sources = [] } = record;
  const isShown =
    sources.length === 0 || (await mayReview(services.accounts.disclosure, reader, sources, told?.context));
  return isShown
    ? { observations: [observation], sources }
    : { observations: [withoutTexts(observation)], sources: [] };
}

/** An agent is reviewed by what can be read of its runs. */
async function readable<Result>(reading: Promise<Result>): Promise<Result | undefined> {
  try {
    return await reading;
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('A review goes without evidence that cannot be read:', error);
    return undefined;
  }
}
