/** What an extension can ask of the person. The program that shows the session replaces it with `bind`. */
export interface ExtensionInterface {
  notify(message: string, type?: 'info' | 'warning' | 'error'): void;
  select(title: string, options: readonly string[]): Promise<string | undefined>;
  input(title: string, placeholder?: string): Promise<string | undefined>;
  confirm(title: string, message: string): Promise<boolean>;
  custom(widget: unknown): Promise<unknown>;
  /** An extension failed in an event that goes on without it. */
  onError(failure: ExtensionFailure): void;
}

export interface ExtensionFailure {
  /** File or name of the extension. */
  readonly path: string;
  readonly event: string;
  readonly error: string;
}

const nobodyToAsk = (): Promise<never> => Promise.reject(new Error('This session has nobody to ask.'));

/** For sessions without a person: questions fail, failures reach the process's warnings. */
export const defaultExtensionInterface: ExtensionInterface = {
  notify: () => {},
  select: nobodyToAsk,
  input: nobodyToAsk,
  confirm: nobodyToAsk,
  custom: nobodyToAsk,
  onError: ({ path, event, error }) => process.emitWarning(`Extension ${path} failed in "${event}": ${error}`),
};
