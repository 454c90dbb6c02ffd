export { streamWith } from './stream-model.js';
export { thinkingLevels } from './thinking.js';
