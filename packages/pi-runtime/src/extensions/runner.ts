import { setTimeout as sleep } from 'node:timers/promises';
import type { Message, Model, Tool } from '../types.js';
import { defaultExtensionInterface, type ExtensionInterface } from './interface.js';

/** What happens in a session, and what handlers learn of it. */
export interface ExtensionEvents {
  /** The messages that the model is about to be shown. */
  context: { readonly messages: readonly Message[] };
  /** The body that is about to go out. A handler that throws refuses the request. */
  before_provider_request: { readonly payload: unknown; readonly model: Model };
  after_provider_response: { readonly status: number; readonly headers: Readonly<Record<string, string>> };
  /** The session awaits its extensions before it ends. */
  session_shutdown: { readonly reason: 'quit' };
}
export type ExtensionEvent = keyof ExtensionEvents;

/** What a handler may return to put something else in place of what it was given. */
export interface ExtensionReplies {
  context: { readonly messages: readonly Message[] };
  before_provider_request: { readonly payload: unknown };
  after_provider_response: never;
  session_shutdown: never;
}

export interface ExtensionContext {
  readonly ui: ExtensionInterface;
}

type Reply<Event extends ExtensionEvent> = ExtensionReplies[Event] | undefined;
export type ExtensionHandler<Event extends ExtensionEvent> = (
  event: ExtensionEvents[Event],
  context: ExtensionContext,
  // biome-ignore lint/suspicious/noConfusingVoidType: a handler that only looks returns nothing
) => Reply<Event> | void | Promise<Reply<Event> | void>;

/** What an extension is given to take part in a session. */
export interface ExtensionApi {
  on<Event extends ExtensionEvent>(event: Event, handler: ExtensionHandler<Event>): () => void;
  registerTool(tool: Tool): () => void;
}

export type ExtensionFactory = (api: ExtensionApi) => void | Promise<void>;

interface Registered<Event extends ExtensionEvent> {
  readonly path: string;
  readonly handler: ExtensionHandler<Event>;
}

/** How long a session waits for an extension, and for one that was late before. MCP servers alone may take ten seconds. */
const PATIENCE_MS = 15_000;
const LATER_PATIENCE_MS = 2000;
const hasBeenLate = new Set<string>();

/** Holds the extensions of one session and runs their handlers in the order of registration. */
export class ExtensionRunner implements ExtensionApi {
  private readonly handlers: { readonly [Event in ExtensionEvent]: Registered<Event>[] } = {
    context: [],
    before_provider_request: [],
    after_provider_response: [],
    session_shutdown: [],
  };
  private readonly registeredTools: Tool[] = [];
  private ui = defaultExtensionInterface;

  /** Tools that extensions brought; a later one takes the place of an earlier one of the same name. */
  get tools(): readonly Tool[] {
    return [...new Map(this.registeredTools.map((tool) => [tool.name, tool])).values()];
  }

  /** Members left out keep what they were. */
  bind(ui: Partial<ExtensionInterface>): void {
    this.ui = { ...this.ui, ...ui };
  }

  /** Runs an extension's factory. When it fails or is too late, nothing of the extension stays. */
  async load(path: string, factory: ExtensionFactory): Promise<'loaded' | 'late'> {
    const undo: (() => void)[] = [];
    let isGivenUp = false;
    const keep = (remove: () => void) => {
      if (isGivenUp) remove();
      undo.push(remove);
      return remove;
    };
    const api: ExtensionApi = {
      on: (event, handler) => keep(this.add(this.handlers[event], { path, handler })),
      registerTool: (tool) => keep(this.registerTool(tool)),
    };
    const giveUp = () => {
      isGivenUp = true;
      for (const remove of undo) remove();
    };
    const run = async () => {
      await factory(api);
      return 'loaded' as const;
    };
    const over = new AbortController();
    const patience = hasBeenLate.has(path) ? LATER_PATIENCE_MS : PATIENCE_MS;
    try {
      const outcome = await Promise.race([run(), sleep(patience, 'late' as const, { signal: over.signal })]);
      if (outcome === 'late') {
        hasBeenLate.add(path);
        giveUp();
      } else hasBeenLate.delete(path);
      return outcome;
    } catch (error) {
      giveUp();
      throw error;
    } finally {
      over.abort();
    }
  }

  on<Event extends ExtensionEvent>(event: Event, handler: ExtensionHandler<Event>): () => void {
    return this.add(this.handlers[event], { path: 'session', handler });
  }

  registerTool(tool: Tool): () => void {
    return this.add(this.registeredTools, tool);
  }

  /**
   * Awaits one handler after the other; each is given what those before it put in place. Gives the event as the
   * last one left it. Throws only for "before_provider_request", where a failed check must stop the request.
   */
  async emit<Event extends ExtensionEvent>(
    event: Event,
    payload: ExtensionEvents[Event],
  ): Promise<ExtensionEvents[Event]> {
    let current = payload;
    for (const { path, handler } of [...this.handlers[event]]) {
      try {
        const reply = await handler(current, { ui: this.ui });
        if (reply) current = { ...current, ...reply };
      } catch (error) {
        if (event === 'before_provider_request') throw error;
        this.ui.onError({ path, event, error: error instanceof Error ? error.message : String(error) });
      }
    }
    return current;
  }

  private add<Item>(list: Item[], item: Item): () => void {
    list.push(item);
    return () => {
      const index = list.indexOf(item);
      if (index >= 0) list.splice(index, 1);
    };
  }
}
