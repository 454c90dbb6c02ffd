export { type EntryContent, parseSessionEntries, type SessionEntry, type SessionHeader } from './entries.js';
export { SessionManager } from './manager.js';
export { buildSessionProjection, type ProjectedEntry } from './projection.js';
export { pictureFile, SideFiles, sideFolder } from './side-files.js';
