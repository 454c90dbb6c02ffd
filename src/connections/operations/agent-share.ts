import { ConnectionError } from '../errors.js';

const MAX_OPEN = 10;

/** Keeps one agent from filling a list that belongs to the user and all agents. It counts since the application's start. */
export class AgentShare {
  readonly #begun = new Map<string, Set<string>>();
  readonly #beginning = new Set<string>();

  /** `isOpen` says of an id whether somebody still has to do something about it. */
  constructor(
    private readonly isOpen: (id: string) => boolean,
    private readonly refusal: string,
  ) {}

  /** Has `begin` make the record `id`, unless the agent has too many open already. The user has no such limit. */
  async begin<Result>(agentId: string | undefined, id: string, begin: () => Promise<Result>): Promise<Result> {
    if (agentId === undefined) return begin();
    const begun = [...(this.#begun.get(agentId) ?? [])];
    const open = new Set(begun.filter((other) => this.#beginning.has(other) || this.isOpen(other)));
    if (!open.has(id) && open.size >= MAX_OPEN) throw new ConnectionError('limit', this.refusal);
    this.#begun.set(agentId, open.add(id));
    this.#beginning.add(id);
    try {
      return await begin();
    } finally {
      this.#beginning.delete(id);
    }
  }
}
