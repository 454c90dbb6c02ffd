import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { EffectiveProfile, ModelRuns } from '../../contracts/executions/model-runs.js';
import type { TestSkillSchema } from '../../contracts/skills/library.js';
import type { LibrarySkillSchema, SkillTestReceiptSchema } from '../../contracts/skills/skills.js';
import { cutText } from '../../kernel/text.js';
import type { SkillCredentials } from '../credentials/skill-credentials.js';
import { resolveSkillsRuntimeContext, type SkillsEnvironment } from '../credentials/skills-environment.js';
import type { InspectedSkill, SkillLibrary } from '../library/skill-library.js';
import { assessSkillTestOutput, redactSkillTestText } from './assessment.js';
import { loginNeeded } from './login-needed.js';
import { inSandbox } from './sandbox.js';
import { testPrompt } from './test-prompt.js';

const MAX_SUMMARY_CHARS = 500;

export interface SkillTestServices {
  readonly library: Pick<SkillLibrary, 'inspect' | 'recordTest'>;
  readonly credentials: Pick<SkillCredentials, 'get' | 'login' | 'resolveRuntimeEnv'>;
  readonly runtime: ModelRuns;
  readonly lowProfile: () => EffectiveProfile;
}

export interface SkillTest {
  readonly skill: LibrarySkillSchema;
  readonly test: SkillTestReceiptSchema;
}

/** Lets the low profile try out the current version of a skill, and keeps what it found. */
export async function runLowProfileSkillTest(
  services: SkillTestServices,
  { id, ...asked }: TestSkillSchema,
): Promise<SkillTest> {
  const { library, credentials } = services;
  const inspected = await library.inspect(id);
  const record = async (test: SkillTestReceiptSchema) => ({ skill: await library.recordTest(id, test), test });

  const summary = await loginNeeded(inspected, credentials, { mayAsk: asked.interactiveOAuth ?? false });
  if (summary !== undefined) return record({ status: 'login_required', profile: 'low', summary, testedAt: now() });

  const environment = await resolveSkillsRuntimeContext([inspected.skill], credentials);
  const secrets = secretsOf(environment);
  try {
    return await record(await tryOut(services, inspected, { environment, secrets, asked }));
  } catch (error) {
    throw new Error(redactSkillTestText(error instanceof Error ? error.message : String(error), secrets));
  }
}

interface Trial {
  readonly environment: SkillsEnvironment;
  readonly secrets: readonly string[];
  readonly asked: Omit<TestSkillSchema, 'id'>;
}

async function tryOut(
  { runtime, lowProfile }: SkillTestServices,
  inspected: InspectedSkill,
  { environment, secrets, asked }: Trial,
): Promise<SkillTestReceiptSchema> {
  const { skill, latest, files } = inspected;
  const profile = { ...lowProfile(), tier: 'low' } as const;
  const model = `${profile.provider}/${profile.model}`;
  const { outcome, text } = await inSandbox(skill.id, files, (folder) => {
    const context = { ...contextOf(inspected, folder), ...environment };
    const target = { id: context.id, name: `Test ${latest.name}`, kind: 'agent' } as const;
    const prompt = testPrompt({ latest, method: skill.method }, asked);
    return runtime.run({ target, prompt, profile, context });
  });
  const { status, failure } = outcome;
  if (failure?.code === 'MODEL_UNAVAILABLE') {
    throw new Error(`Low profile model ${model} is unavailable in DeredUrezuvo.`);
  }
  if (failure?.code === 'PROVIDER_CREDENTIAL_MISSING') {
    throw new Error(`Low profile model ${model} has no key or sign-in. Add one in Configuration, then test again.`);
  }

  const isComplete = status === 'succeeded' && !failure && text.trim() !== '';
  const { summary, ...verdict } = assessSkillTestOutput(
    text.trim() ? text : (failure?.message ?? ''),
    isComplete,
    secrets,
  );
  return {
    ...verdict,
    version: latest.version,
    profile: 'low',
    model,
    summary: cutText(summary.replace(/\s+/g, ' '), { units: MAX_SUMMARY_CHARS }),
    testedAt: now(),
  };
}

/** An agent that has nothing but the skill, and of whose work nothing stays. */
function contextOf({ skill: { id }, latest, files }: InspectedSkill, folder: string): AgentContext {
  return {
    id: `skill-test-${randomUUID()}`,
    ownership: 'user',
    cwd: folder,
    resourceDirectory: join(folder, 'resources'),
    sessionId: randomUUID(),
    revision: 1,
    new: true,
    bash: true,
    codemode: false,
    ephemeral: true,
    ontologyAccess: 'none',
    inputs: [],
    outputRules: '',
    resourceSelection: {
      tools: ['read', 'ls', 'find', 'grep', 'bash'],
      plugins: [],
      connections: [],
      skills: [{ id, version: latest.version }],
    },
    resources: Object.fromEntries(
      Array.from(files).flatMap(([path, text]) => [
        [`skills/library-${id}/${path}`, text],
        [path, text],
      ]),
    ),
  };
}

const secretsOf = ({ skillEnv }: SkillsEnvironment): string[] =>
  Object.entries(skillEnv).flatMap(([name, value]) =>
    /(?:PASSWORD|SECRET|TOKEN|API_KEY)$/i.test(name) ? [value] : [],
  );

const now = (): string => new Date().toISOString();
