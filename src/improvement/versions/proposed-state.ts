import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { AgentConfigurationSchema } from '../../contracts/agents/agent-configuration.js';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import { isVersionedPath } from '../../contracts/agents/resources.js';
import type { ImprovementPrepareSchema } from '../../contracts/improvement/improvement.js';
import { Refusal } from '../../contracts/operation.js';
import { MAX_RESOURCE_BYTES, MAX_RESOURCE_FILES } from '../../formats/agent-resources.js';
import { skillMetadata } from '../../formats/skill-metadata.js';
import { definedFields, mapsAsObjects } from '../../kernel/records.js';
import type { AgentState } from './agent-state.js';

type Request = Pick<ImprovementPrepareSchema, 'patch' | 'resources'>;

/** Agents that come with the application keep what they are and what they may do. */
export function requireImprovable({ ownership }: AgentRecordSchema, patch: NonNullable<Request['patch']>): void {
  if (ownership !== 'system' || Object.keys(patch).every((field) => field === 'tier')) return;
  throw new Refusal(
    'AGENT_PROTECTED',
    'System improvements may override instructions/skills/scripts and profile only; identity and runtime permissions remain protected.',
  );
}

/** What the agent would be with these changes. Whoever has several reasons to be refused is told the first. */
export function proposedState(
  agent: AgentRecordSchema,
  before: AgentState,
  { patch = {}, resources }: Request,
): AgentState {
  const config = { ...before.config, ...versionedPatch(patch) };
  requireConfiguration(agent, config);
  const texts = new Map(before.resources);
  for (const change of resources) applyChange(texts, change);
  requireResources(agent, texts);
  return { config, resources: texts };
}

/** A version that breaks the rules of today would leave an agent that cannot be saved. */
export function requireConfiguration({ connections }: AgentRecordSchema, config: AgentState['config']): void {
  AgentConfigurationSchema.parse({ ...config, ...(connections && { connections }) });
}

function versionedPatch(patch: NonNullable<Request['patch']>): AgentState['config'] {
  const { resourceSelection, ...fields } = definedFields(patch);
  if (resourceSelection) {
    throw invalid(
      'Tools, plug-ins, library skills and accounts are selected in Agent Settings, not by an improvement.',
    );
  }
  return fields;
}

function applyChange(texts: Map<string, string>, change: Request['resources'][number]): void {
  const { path } = change;
  if (!isVersionedPath(path)) {
    throw invalid(`${path} is no part of the Agent's versions. Skills of the library are changed in Resources.`);
  }
  const next = 'edits' in change ? change.edits.reduce(edited, texts.get(path)) : change.content;
  if (next == null) texts.delete(path);
  else texts.set(path, Buffer.from(next).toString()); // as it will be read again: half a character becomes U+FFFD
}

function edited(text: string | undefined, { oldText, newText }: { oldText: string; newText: string }): string {
  const [before, after, ...more] = text?.split(oldText) ?? [];
  if (before === undefined || after === undefined || more.length > 0) {
    throw conflict('Each resource edit must match exactly once. Read the current resource before preparing changes.');
  }
  return before + newText + after;
}

function requireResources({ ownership }: AgentRecordSchema, texts: ReadonlyMap<string, string>): void {
  const instructions = texts.get('AGENTS.md');
  if (instructions === undefined || (ownership === 'system' && instructions.trim() === '')) {
    throw invalid('AGENTS.md must remain present; system Agent instructions must remain nonempty.');
  }
  const isTooLarge = () => Buffer.byteLength(JSON.stringify(texts, mapsAsObjects)) > MAX_RESOURCE_BYTES;
  if (texts.size > MAX_RESOURCE_FILES || isTooLarge()) throw invalid('Improvement exceeds resource limits.');
  for (const [path, text] of texts) {
    if (!path.endsWith('/SKILL.md')) continue;
    try {
      skillMetadata(path, text);
    } catch {
      throw invalid('Skill metadata needs a nonempty name and description.');
    }
  }
}
