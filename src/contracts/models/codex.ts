/** The provider behind the user's Codex subscription. */
export const CODEX = 'openai-codex';
