import type { Call } from '../../contracts/call.js';
import type { ModelRuns } from '../../contracts/executions/model-runs.js';
import { explaining, serve } from '../../contracts/serve.js';
import { type ImportSkillSchema, skillLibrary } from '../../contracts/skills/library.js';
import { effectiveProfile } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import { type AgentPlaces, refuseClosedSource } from '../import/agent-sources.js';
import { synthesizeSkillDescriptionWithLowProfile } from '../import/describe-skill.js';
import { receiptView, SHORT_PROPOSAL_BYTES, skillView } from '../library/skill-view.js';
import { messageOr } from '../refusals.js';
import type { Skills } from '../service.js';
import { runLowProfileSkillTest } from '../test-run/run-skill-test.js';
import { type SkillUsers, selectedVersions, unassignSkill } from './skill-users.js';

export interface LibraryServices {
  readonly skills: Skills;
  readonly store: Pick<SettingsStore, 'get' | 'dataDirectory'>;
  readonly runtime: ModelRuns;
  readonly agents: SkillUsers & AgentPlaces;
  /** Shows the user the skill in a folder, ready to be changed. Undefined when the host runs without windows. */
  readonly outputDesktop: { openSkillEditor(folder: string): Promise<void> } | undefined;
}

export const libraryHandlers = (services: LibraryServices) => {
  const { skills, agents, runtime, store, outputDesktop } = services;
  const { library, imports, edits, credentials } = skills;
  const lowProfile = () => effectiveProfile(store.get(), 'low');

  const importSkill = async (request: ImportSkillSchema, { agent, signal }: Call) => {
    if (agent) await refuseClosedSource(request, agent, { agents, dataDirectory: store.dataDirectory() });
    const { synthesizeDescription, ...asked } = request;
    const isToBeDescribed = !!asked.description || synthesizeDescription;
    const describe: Parameters<typeof imports.import>[0]['describe'] = (skill) =>
      synthesizeSkillDescriptionWithLowProfile(skill, runtime, lowProfile());
    const versionsInUse = await selectedVersions(asked.id, agents);
    return imports.import({ ...asked, signal, versionsInUse, ...(isToBeDescribed && { describe }) });
  };

  return explaining(
    messageOr('Skill library unavailable.'),
    serve(skillLibrary, {
      'skills.library.list': ({ offset }) => library.list(offset),
      'skills.library.read': ({ id, version, path, offset }) => library.read(id, version, path, offset),
      'skills.library.import': (request, call) => importSkill(request, call),
      'skills.library.configure': ({ id, expectedVersion, ...changes }) =>
        library.configure(id, expectedVersion, changes),
      async 'skills.library.remove'({ id }) {
        const removed = await library.remove(id);
        await unassignSkill(id, agents);
        return removed;
      },
      async 'skills.library.edit.open'({ id, expectedVersion }) {
        if (!outputDesktop) throw new Error('Desktop editor is unavailable.');
        const copy = await edits.prepare(id, expectedVersion);
        await outputDesktop.openSkillEditor(copy.path);
        return copy;
      },
      'skills.library.edit.save': async ({ id, expectedVersion }) =>
        edits.save(id, expectedVersion, await selectedVersions(id, agents)),
      async 'skills.library.test'(request) {
        const { skill, test } = await runLowProfileSkillTest({ library, credentials, runtime, lowProfile }, request);
        return { skill: skillView(skill, SHORT_PROPOSAL_BYTES), test: receiptView(test) };
      },
    }),
  );
};
