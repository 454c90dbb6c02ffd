import { readFileSync } from 'node:fs';
import { ASSISTANT_ID } from '../contracts/agents/assistant.js';
import { guideTopics } from '../contracts/agents/guides.js';
import { BUNDLED_SKILL_IDS } from '../contracts/agents/resource-selection.js';
import { programFile } from '../kernel/program-file.js';

const folder = programFile('built-in/', import.meta.url);

/** Line ends are part of a text, whatever version control made of them in the file. */
const textOf = (path: string, lineEnd: string) =>
  readFileSync(new URL(path, folder), 'utf8').replace(/\r?\n/g, lineEnd);

const paths = {
  'dar-idovad': ['AGENTS.md', 'MANIFEST.md', 'skills/ruravo-management/SKILL.md', 'docs/getting-started.md'],
  'create-agent': [
    'AGENTS.md',
    'skills/create-vopras-agent/SKILL.md',
    'skills/create-vopras-agent/skill-creation.md',
    'skills/create-vopras-agent/LICENSE.md',
  ],
  'knowledge-curator': ['AGENTS.md', 'skills/curate-workspace-ontology/SKILL.md'],
  'knowledge-navigator': ['AGENTS.md'],
};

const resources = new Map(
  Object.entries(paths).map(([agentId, files]) => [
    agentId,
    new Map(
      files.map((path) => {
        const file = `${agentId}/${path}`;
        return [path, textOf(file, file === 'create-agent/AGENTS.md' ? '\n' : '\r\n')];
      }),
    ),
  ]),
);

/** The skills that come with the application, which any agent can be given. */
const productSkills = new Map(
  BUNDLED_SKILL_IDS.map((id) => {
    const path = `predefine-skills/${id}/SKILL.md`;
    return [id, new Map([[path, textOf(path, '\n')]])] as const;
  }),
);

export const predefinedResources = (ids: readonly string[]): ReadonlyMap<string, string> =>
  new Map(BUNDLED_SKILL_IDS.flatMap((id) => (ids.includes(id) ? [...(productSkills.get(id) ?? [])] : [])));

/** The texts that come with an agent, by their paths in its folder; null for an agent without any. */
export const builtinResources = (agentId: string): ReadonlyMap<string, string> | null => resources.get(agentId) ?? null;

/** The prompt examples that come with a system agent, as YAML. */
export const builtinPrompts = (agentId: string): string =>
  textOf(`prompts/${agentId === ASSISTANT_ID ? 'general' : agentId}.yaml`, '\n');

/** Manuals for agents. A file holds the summary, an empty line and the sentences of the only paragraph, one a line. */
export const guides = guideTopics.map((topic) => {
  const [summary = '', , ...sentences] = textOf(`guides/${topic}.md`, '\n').trimEnd().split('\n');
  return { topic, summary, content: sentences.join(' ') };
});
