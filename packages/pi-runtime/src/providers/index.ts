export { CODEX_ORIGINATOR, codexAccountId, codexHeaders } from './codex-headers.js';
export { describeFailure, type Failure } from './failure.js';
export { redactKey } from './redact-key.js';
export { streamWith } from './stream-model.js';
export { clampThinkingLevel, thinkingLevels } from './thinking.js';
