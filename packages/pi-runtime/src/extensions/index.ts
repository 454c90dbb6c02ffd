export * from './interface.js';
export * from './runner.js';
