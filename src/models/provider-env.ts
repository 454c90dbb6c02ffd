import { providerSources } from '../contracts/models/provider.js';
import { atomicFile, sweepStaged } from '../kernel/atomic-file.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { SerialQueue } from '../kernel/serial-queue.js';
import { type CredentialEnvironment, type KeyProvider, keyVariable } from './provider-credentials.js';
import { KEYS_UNREADABLE, type ProviderKeys } from './provider-keys.js';

const MAX_BYTES = 2 ** 20;
const FILE_UNREADABLE =
  'Could not read the API key file. Check access to the application data folder, then save your key again.';

/** `NAME=value` up to the end of its line. Quotes may hold several lines. */
const assignment =
  /^[ \t]*(?:export[ \t]+)?([\w.-]+)[ \t]*=[ \t]*(?:(['"`])([\s\S]*?)\2|([^#\r\n]*))[^\r\n]*(?:\r?\n|$)/gm;

/**
 * Decides which key of a provider is used: the one in the plain key file of earlier versions, else the saved one, else
 * that of the environment in which the application was started.
 */
export class ProviderEnv {
  readonly #launch: Readonly<CredentialEnvironment>;
  #entries: ReadonlyMap<string, string> = new Map();
  #unreadable = false;
  readonly #queue = new SerialQueue();

  /** `environment` holds what the application was started with, and from `load` on the keys in use. */
  constructor(
    private readonly path: string,
    private readonly environment: CredentialEnvironment,
    private readonly keys: ProviderKeys,
  ) {
    this.#launch = { ...environment };
  }

  /** Call it once the saved keys are loaded. */
  async load(): Promise<void> {
    this.#entries = entriesOf((await this.#read()) ?? '');
    this.#compose();
  }

  /** Whether the plain file decides, be it with an empty value. */
  has(provider: KeyProvider): boolean {
    return this.#entries.has(keyVariable[provider]);
  }

  /** Where saved keys are kept, and what the user has to know of keys that are there but cannot be used. */
  get storage(): { path: string; error: string | null } {
    const error = this.keys.unreadable ? KEYS_UNREADABLE : this.#unreadable ? FILE_UNREADABLE : null;
    return { path: this.keys.path, error };
  }

  /** Saves the key encrypted and takes the provider's old entries out of the plain file, so that the new key decides. */
  save(provider: KeyProvider, apiKey: string): Promise<void> {
    return this.#queue.run(async () => {
      await this.keys.save(provider, apiKey);
      const variable = keyVariable[provider];
      const text = await this.#read();
      if (text === undefined) {
        this.#entries = new Map([...this.#entries].filter(([name]) => name !== variable));
      } else {
        const rest = text.replace(assignment, (line, name) => (name === variable ? '' : line));
        if (rest !== text) await atomicFile(this.path, Buffer.from(rest, 'latin1'), { named: true });
        this.#entries = entriesOf(rest);
      }
      this.#compose();
    });
  }

  /** Undefined when there is no file, or none that can be read. One character for each byte: what stays keeps its bytes. */
  async #read(): Promise<string | undefined> {
    try {
      await sweepStaged(this.path);
      const file = await readRegularFile(this.path, MAX_BYTES);
      this.#unreadable = false;
      return file?.bytes.toString('latin1');
    } catch (error) {
      console.error(`${this.path} cannot be read. Its keys are not used:`, error);
      this.#unreadable = true;
      return undefined;
    }
  }

  #compose(): void {
    for (const { provider, reference } of providerSources) {
      const value = this.#entries.get(reference) ?? this.keys.get(provider) ?? this.#launch[reference];
      if (value === undefined) delete this.environment[reference];
      else this.environment[reference] = value;
    }
  }
}

const entriesOf = (text: string): ReadonlyMap<string, string> =>
  new Map(
    [...text.matchAll(assignment)].map(
      ([, name = '', , quoted, bare = '']) => [name, (quoted ?? bare).trim()] as const,
    ),
  );
