import { readJson } from '../json.js';

const CLAIMS = 'https://api.openai.com/auth';

/** What the subscription's endpoint wants besides the access token; the token itself names the account. */
export function codexHeaders(accessToken: string): Record<string, string> {
  const account = codexAccountId(accessToken);
  return {
    ...(account && { 'chatgpt-account-id': account }),
    originator: CODEX_ORIGINATOR,
    'OpenAI-Beta': 'responses=experimental',
  };
}

export const CODEX_ORIGINATOR = 'pi';

/** Reads the account from the token without checking its signature: the provider does that. */
export function codexAccountId(accessToken: string): string | undefined {
  const claims = readJson(Buffer.from(accessToken.split('.')[1] ?? '', 'base64url').toString('utf8'));
  const id = (claims as { [CLAIMS]?: { chatgpt_account_id?: unknown } } | undefined)?.[CLAIMS]?.chatgpt_account_id;
  return typeof id === 'string' ? id : undefined;
}
