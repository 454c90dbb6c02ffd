import { basename, isAbsolute } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { type LibrarySkillSchema, USER_LOGIN_CREDENTIAL_ID } from '../../contracts/skills/skills.js';
import { resolveHostGhToken } from './host-gh-token.js';
import type { SkillCredentials } from './skill-credentials.js';

export type SkillsEnvironment = Required<
  Pick<AgentContext, 'skillEnv' | 'skillCredentialFiles' | 'skillCredentialSummary'>
>;

/** What the credentials of these skills bring into the shell of one run. */
export async function resolveSkillsRuntimeContext(
  skills: readonly LibrarySkillSchema[],
  credentials: Pick<SkillCredentials, 'resolveRuntimeEnv'>,
  hostToken = resolveHostGhToken,
): Promise<SkillsEnvironment> {
  const skillEnv: Record<string, string> = {};
  const files = new Set<string>();
  const skillCredentialSummary: string[] = [];
  for (const skill of skills) {
    const { name = skill.id, source = '' } = skill.versions.at(-1) ?? {};
    const bound = skill.credentialId ? await credentials.resolveRuntimeEnv(skill.credentialId, name) : undefined;
    Object.assign(skillEnv, bound?.env);
    for (const file of bound?.files ?? []) files.add(file);
    if (bound?.summary) skillCredentialSummary.push(bound.summary);

    if (!isGhSkill(name, source) || skillEnv.GH_TOKEN || skillEnv.GITHUB_TOKEN) continue;
    const token = await hostToken();
    if (!token) continue;
    skillEnv.GH_TOKEN = token;
    skillCredentialSummary.push(
      `Skill "${name}" is using the host machine's authenticated GitHub CLI session (injected as $GH_TOKEN).`,
    );
  }
  return { skillEnv, skillCredentialFiles: [...files], skillCredentialSummary };
}

/** Whether a sign-in of the user goes along with the skill, into the shell of each agent that uses it. */
export function bringsSignIn({ credentialId, versions }: LibrarySkillSchema): boolean {
  const { name = '', source = '' } = versions.at(-1) ?? {};
  return (!!credentialId && credentialId !== USER_LOGIN_CREDENTIAL_ID) || isGhSkill(name, source);
}

/** Whether a skill drives the program `gh`, which takes its token from the environment. */
export function isGhSkill(name: string, source: string): boolean {
  const program = source.startsWith('cli:') ? source.slice('cli:'.length) : '';
  return program === 'gh' || (isAbsolute(program) && basename(program).toLowerCase() === 'gh') || /\bgh\b/i.test(name);
}
