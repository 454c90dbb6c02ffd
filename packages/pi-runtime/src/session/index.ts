export { type EntryContent, parseSessionEntries, type SessionEntry, type SessionHeader } from './entries.js';
export { SessionManager, sideFolder } from './manager.js';
export { buildSessionProjection, type ProjectedEntry } from './projection.js';
