/** What the thread of a script is started with. */
export interface ScriptTask {
  readonly code: string;
  /** JSON of what earlier scripts have kept. */
  readonly store: string;
}

export interface ScriptQuestion {
  readonly id: number;
  /** If absent, the text is what to search for among the tools. */
  readonly tool?: string;
  /** JSON of the arguments. */
  readonly text: string;
}

export interface ScriptAnswer {
  readonly id: number;
  readonly text: string;
  readonly isError: boolean;
}

/** How a script has ended: with its result, or with the reason why there is none. */
export interface ScriptEnd {
  readonly text: string;
  readonly isError: boolean;
  /** Left out, it stays as it was. */
  readonly store?: string;
}

export type ScriptMessage = { readonly question: ScriptQuestion } | { readonly end: ScriptEnd } | 'begun';
