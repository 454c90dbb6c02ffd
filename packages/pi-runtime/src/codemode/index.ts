export { createCodemodeExtension } from './codemode.js';
export { createToolSearchExtension } from './tool-search.js';
