import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rm, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { Refusal } from '../../contracts/operation.js';
import { isDiskRefusal } from '../../kernel/errors.js';
import { removeTree } from '../../kernel/remove-tree.js';
import { textFile } from '../../kernel/text-file.js';
import { agentFolderStands, makeAgentFolder } from './agent-folder.js';
import type { Registry } from './registry.js';
import type { RegistryAccess } from './registry-file.js';

/** Holds the token of an unfinished creation, which proves whose folder this is. */
const MARKER = '.creation-owner';
const SKELETON = ['work', 'skills', 'scripts', '.ruravo', '.ruravo/sessions', '.ruravo/executions'];

type Intent = Registry['creating'][number];

export interface NewAgent {
  readonly agent: AgentRecordSchema;
  /** Becomes the agent's "AGENTS.md"; without it there is none. */
  readonly instructions?: string;
  /** Remembers what made the agent. */
  readonly receipt?: { readonly key: string; readonly digest: string };
  /**
   * Puts more into the new folder before anybody sees the agent, and gives what belongs into the record. When it fails, it
   * must have stopped writing: the folder goes.
   */
  readonly prepare?: (
    agent: AgentRecordSchema,
  ) => Promise<Partial<Pick<AgentRecordSchema, 'icon' | 'connectionRequirements'>>>;
}

/**
 * Makes the folders of new agents and registers them, all or none. The intent is saved first and the registration is a
 * single write, so whenever the process dies, the next creation or start can tell a half-made folder from anybody else's.
 */
export async function publishAgents(registry: RegistryAccess, newcomers: readonly NewAgent[]): Promise<Registry> {
  const creations = newcomers.map((newcomer) => ({ ...newcomer, token: randomUUID() }));
  const intents = creations.map(({ agent, token }) => ({ agent, token }));
  await registry.revise((current) => ({ ...current, creating: [...current.creating, ...intents] }));
  const made: string[] = [];
  const published: AgentRecordSchema[] = [];
  try {
    for (const creation of creations) {
      const { directory } = creation.agent;
      await makeAgentFolder(directory);
      made.push(directory);
      published.push(await fillFolder(creation));
    }
  } catch (error) {
    try {
      for (const directory of made) await removeMarked(directory);
      await registry.revise((current) => withoutIntents(current, intents));
    } catch {
      // the first failure is the one to tell; the saved intents have the rest cleaned up later
    }
    throw error;
  }
  const receipts = newcomers.flatMap(({ agent, receipt }) =>
    receipt ? [[receipt.key, { digest: receipt.digest, agentId: agent.id }] as const] : [],
  );
  const saved = await registry.revise((current) => ({
    ...withoutIntents(current, intents),
    agents: [...current.agents, ...published],
    receipts: new Map([...current.receipts, ...receipts]),
  }));
  for (const directory of made) await rm(join(directory, MARKER), { force: true }).catch(() => {}); // harmless from now on
  return saved;
}

async function fillFolder({ agent, token, instructions, prepare }: NewAgent & Intent): Promise<AgentRecordSchema> {
  const { directory } = agent;
  await writeFile(join(directory, MARKER), token, { flag: 'wx', mode: 0o600, flush: true });
  for (const name of SKELETON) await mkdir(join(directory, name), { mode: 0o700 });
  if (instructions !== undefined) {
    await writeFile(join(directory, 'AGENTS.md'), instructions, { flag: 'wx', mode: 0o600, flush: true });
  }
  return prepare ? AgentRecordSchema.parse({ ...agent, ...(await prepare(agent)) }) : agent;
}

/**
 * Removes what a killed process left of its creations. A folder that may be somebody else's stops it, and stays. What the
 * disk does not let it finish now stays noted for the next time.
 */
export async function reconcileCreations(registry: RegistryAccess): Promise<void> {
  for (const intent of (await registry.read()).creating) {
    try {
      if (await isHalfMade(intent)) await removeMarked(intent.agent.directory);
      await registry.revise((current) => withoutIntents(current, [intent]));
    } catch (error) {
      if (!isDiskRefusal(error)) throw error;
      console.error(`An agent that was never finished is still noted for ${intent.agent.directory}:`, error);
    }
  }
}

/** False when there is no folder. Refuses unless the folder is provably from this creation. */
async function isHalfMade({ agent: { directory }, token }: Intent): Promise<boolean> {
  const refusal = (reason: string) =>
    new Refusal('AGENT_STORAGE_FAILED', `Incomplete Agent creation at ${directory}; ${reason}`);
  const unsafe = refusal('unsafe or mismatched ownership. No unverified data was removed.');
  const unverified = refusal('ownership cannot be verified. Preserve and inspect this directory before repair.');
  try {
    if (!(await agentFolderStands(directory))) return false;
  } catch {
    throw unsafe;
  }
  const names = await readdir(directory);
  const marker = await textFile(join(directory, MARKER)).catch((error) => {
    throw error instanceof Refusal ? unsafe : unverified;
  });
  // The process may have died before the marker was there, or before it was whole. Nobody can have put anything in yet.
  if (names.every((name) => name === MARKER) && token.startsWith(marker ?? '')) return true;
  if (marker === null) throw unverified;
  if (marker !== token) throw unsafe;
  return true;
}

/** The marker goes last: a removal that is cut short can then be finished. */
async function removeMarked(directory: string): Promise<void> {
  for (const name of await readdir(directory)) if (name !== MARKER) await removeTree(join(directory, name));
  await rm(join(directory, MARKER), { force: true });
  await rmdir(directory);
}

function withoutIntents(registry: Registry, settled: readonly Intent[]): Registry {
  const tokens = new Set(settled.map(({ token }) => token));
  return { ...registry, creating: registry.creating.filter(({ token }) => !tokens.has(token)) };
}
