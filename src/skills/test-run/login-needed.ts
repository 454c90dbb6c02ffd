import { resolveHostGhToken } from '../credentials/host-gh-token.js';
import type { SkillCredentials } from '../credentials/skill-credentials.js';
import { isGhSkill } from '../credentials/skills-environment.js';
import type { InspectedSkill } from '../library/skill-library.js';

/** Tells what the user has to do before the skill can be tested; undefined when nothing is missing. */
export async function loginNeeded(
  { skill, latest }: InspectedSkill,
  credentials: Pick<SkillCredentials, 'get' | 'login'>,
  {
    mayAsk,
    hostToken = resolveHostGhToken,
  }: { readonly mayAsk: boolean; readonly hostToken?: typeof resolveHostGhToken },
): Promise<string | undefined> {
  const credential = skill.credentialId ? await credentials.get(skill.credentialId) : null;
  if (!credential) return undefined;
  const login = async () => (mayAsk ? (await credentials.login(credential.id)).credential : credential);

  if (credential.type === 'oauth' && !credential.loggedIn) {
    const { loggedIn, label, authUrl = 'browser login' } = await login();
    if (loggedIn) return undefined;
    return `OAuth credential "${label}" (${authUrl}) is set to "Login when necessary" and awaits interactive browser login. Start the test when you are in front of the computer to complete login.`;
  }
  if (credential.type === 'user_login' && isGhSkill(latest.name, latest.source) && !(await hostToken())) {
    if (mayAsk) await login();
    if (mayAsk && (await hostToken())) return undefined;
    const command = credential.loginCommand?.trim() || 'gh auth login';
    return `CLI skill "${latest.name}" is configured to let the user log in when using (\`${command}\`). Complete CLI login in Terminal (select server & protocol and finish browser login), then re-run the test.`;
  }
  return undefined;
}
