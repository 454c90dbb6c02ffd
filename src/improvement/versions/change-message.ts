import type { StateChanges } from './agent-state.js';

/** What a commit says of what differs from the version before. */
export const changeLines = ({ changedFields, changedResources }: StateChanges): string[] => [
  `Changed settings: ${changedFields.join(', ') || 'none'}`,
  `Changed resources: ${changedResources.join(', ') || 'none'}`,
];
