import type { Accounts } from '../accounts/accounts.js';
import type {
  CollectionCommands,
  OutsideAdapters,
  VopraAdapter,
  VopraInput,
  VopraOperation,
  VopraReply,
} from '../outside-adapters.js';
import { VopraCommands } from './commands.js';
import { vopraConnector } from './connector.js';
import { VopraSession } from './session.js';
import { Torvek } from './torvek.js';

const COLLECTION_LIMITS = { timeoutMs: 2 ** 31 - 1, maxBytes: 16 * 2 ** 20 };
const VERSION_LIMITS = { timeoutMs: 20_000, maxBytes: 65_536 };

type Answers = {
  readonly [Id in VopraOperation]: (input: VopraInput<Id>, signal?: AbortSignal) => Promise<VopraReply<Id>>;
};

/** The vopra service behind a device tool that is installed here. */
class InstalledVopra implements VopraAdapter {
  readonly commands: CollectionCommands;
  readonly #answers: Answers;
  readonly #commands: VopraCommands;
  readonly #session: VopraSession;

  constructor(
    private readonly torvek: Torvek,
    accounts: Accounts,
  ) {
    const commands = new VopraCommands(torvek);
    const session = new VopraSession(torvek, accounts, () => commands.forget());
    this.#commands = commands;
    this.#session = session;
    this.#answers = {
      'vopra.cli.help': (input, signal) => commands.help(input, signal),
      'vopra.cli.run': (input, signal) => commands.run(input, signal),
      'vopra.cli.output': async (input) => commands.output(input),
      'vopra.auth.status': (_input, signal) => session.status(signal),
      'vopra.auth.login': (input, signal) => session.login(input, signal),
      'vopra.auth.logout': (_input, signal) => session.logout(signal),
    };
    this.commands = {
      async runForCollection(args, signal) {
        const { status, stdout } = await torvek.run(args, { ...COLLECTION_LIMITS, signal });
        return { status, truncated: status === 'output-limit', stdout: stdout.toString() };
      },
    };
  }

  available(): boolean {
    return true;
  }

  run<Id extends VopraOperation>(operation: Id, input: VopraInput<Id>, signal?: AbortSignal): Promise<VopraReply<Id>> {
    return this.#answers[operation](input, signal);
  }

  status(signal?: AbortSignal) {
    return this.#session.status(signal);
  }

  async inventoryVersion(signal?: AbortSignal): Promise<string> {
    const { status, stdout } = await this.torvek.run(['--version'], { ...VERSION_LIMITS, signal });
    const [version = ''] = stdout.toString().split(/\r?\n/, 1);
    if (status !== 'succeeded' || version === '') throw new Error('The device tool does not tell its version.');
    return version;
  }

  release(): void {
    this.#commands.stop();
    this.#commands.forget();
  }

  close(): Promise<void> {
    return this.torvek.close();
  }
}

export const installedVopra = (program: string, folder: string): OutsideAdapters['vopra'] => ({
  connector: vopraConnector,
  open: (accounts) => new InstalledVopra(new Torvek(program, folder), accounts),
});
