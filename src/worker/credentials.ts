import { providerSources } from '../contracts/models/provider.js';

/** All that must never leave this process in readable form. It only grows: an old key can turn up in a late message. */
export class Credentials {
  readonly #known = new Set<string>();
  #keys: Readonly<Record<string, string | undefined>> = {};

  /** Keys of providers by variable, as the host hands them over. */
  receive(keys: Readonly<Record<string, string | undefined>>): void {
    this.#keys = keys;
    this.add(...Object.values(keys));
  }

  get all(): ReadonlySet<string> {
    return this.#known;
  }

  add(...values: readonly (string | undefined)[]): void {
    for (const value of values) if (value) this.#known.add(value);
  }

  /** The API key of a provider; a subscription has none. */
  credentialFor(provider: string): string | undefined {
    const source = providerSources.find((known) => known.provider === provider);
    return (source && this.#keys[source.reference]) || undefined;
  }
}
