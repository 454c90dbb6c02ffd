export { proxiedFetch } from './provider-fetch.js';
export { streamWith } from './stream-model.js';
export { thinkingLevels } from './thinking.js';
