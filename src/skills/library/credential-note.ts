import { USER_LOGIN_CREDENTIAL_ID } from '../../contracts/skills/skills.js';

/** The text of "SKILL.md" with a note that tells an agent how to sign in. */
export function withCredentialGuidance(text: string, credentialId: string | null | undefined, source: string): string {
  if (!credentialId || text.includes('Authentication Policy:')) return text;
  const program = /^cli:(.*)$/s.exec(source)?.[1]?.trim();
  const example = program === undefined ? '' : ` (e.g., \`${program} auth login\`)`;
  const policy =
    credentialId === USER_LOGIN_CREDENTIAL_ID
      ? `This skill uses **User Interactive Login** (\`user_login\`). Run commands using the host's existing login session first. If a command fails because the user is not logged in or the session expired, clearly instruct the user to log in interactively${example} in their terminal/browser and then retry.`
      : `This skill is bound to credential \`${credentialId}\`. Use injected \`$SKILL_AUTH_*\` / \`$SKILL_CREDENTIAL_FILE\` environment variables when available, or prompt the user to complete login${example} if authentication is required.`;
  const note = `> **Authentication Policy**: ${policy}\n\n`;

  const end = text.indexOf('\n---\n');
  if (end < 0) return `${text.trimEnd()}\n\n${note}`;
  const head = text.slice(0, end + '\n---\n'.length);
  return `${head}\n${note}${text.slice(head.length).replace(/^\n+/, '')}`;
}
