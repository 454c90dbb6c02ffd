/** Whether a decision about a candidate asks for a rule. */
export const proposes = (decision: string): boolean => decision === 'propose' || decision === 'extend';

export const hasRepeats = (ids: readonly string[]): boolean => new Set(ids).size < ids.length;
