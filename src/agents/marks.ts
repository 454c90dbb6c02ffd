/** What is under way and keeps other work out. Kept in memory only; test and set a mark without a wait in between. */
export interface Marks {
  /** Another workspace folder is being saved. */
  switchingWorkspace: boolean;
  /** An account is being removed, with what hangs on it. */
  removingConnection: boolean;
  /** Agents whose run, or whose change of conversation, is being prepared. */
  readonly starting: Set<string>;
  readonly deleting: Set<string>;
  /** Agents that are being archived or restored. */
  readonly organizing: Set<string>;
}

export const createMarks = (): Marks => ({
  switchingWorkspace: false,
  removingConnection: false,
  starting: new Set(),
  deleting: new Set(),
  organizing: new Set(),
});

/** Marks the agent until the work has ended, whatever comes of it. */
export async function whileMarked<Result>(
  mark: Set<string>,
  agentId: string,
  work: () => Promise<Result>,
): Promise<Result> {
  mark.add(agentId);
  try {
    return await work();
  } finally {
    mark.delete(agentId);
  }
}
