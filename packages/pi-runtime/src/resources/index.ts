export * from './context-files.js';
export * from './frontmatter.js';
export * from './loader.js';
export * from './settings.js';
export * from './skills.js';
export * from './system-prompt.js';
