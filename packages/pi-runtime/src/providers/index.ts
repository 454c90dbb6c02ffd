export { CODEX_ORIGINATOR, codexAccountId, codexHeaders } from './codex-headers.js';
export { describeFailure, type Failure } from './failure.js';
export { redactKey } from './redact-key.js';
export { streamModel, streamWith } from './stream-model.js';
export { clampThinkingLevel, thinkingLevels } from './thinking.js';
