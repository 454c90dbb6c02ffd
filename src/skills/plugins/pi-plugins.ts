import { basename, dirname, join } from 'node:path';
import { z } from 'zod';
import { type PiPluginListResult, PiPluginSchema } from '../../contracts/skills/plugins.js';
import { type InstallPackage, installPackage } from '../../formats/install-package.js';
import { JsonStore } from '../../kernel/json-store.js';
import { placeIn } from '../../kernel/moved.js';
import { cutText } from '../../kernel/text.js';
import {
  atStart,
  type InstallationRequest,
  isPending,
  MAX_RECEIPTS,
  messages,
  newReceipt,
  now,
  PluginReceipt,
  requestInstallation,
  type ShippedPlugin,
  withRoomFor,
} from './plugin-receipts.js';

const PAGE = 5;

type Changes = Partial<Pick<PluginReceipt, 'status' | 'enabled' | 'message' | 'path'>>;

/** A package that lies in a folder already. */
export interface PluginCopy {
  readonly id: string;
  readonly folder: string;
  readonly enabled: boolean;
}

export type PluginAction = 'cancel' | 'configure' | 'remove';

/** The packages that the user has installed for all agents. An agent loads those that it selects. */
export class PiPlugins {
  readonly #file: JsonStore<readonly PluginReceipt[]>;
  #started: Promise<unknown> | undefined;
  /** Installations that have ended, although their receipts could not be changed. */
  readonly #unsaved = new Set<string>();

  constructor(
    private readonly folder: string,
    private readonly shipped: readonly ShippedPlugin[],
    private readonly installer: InstallPackage = installPackage,
  ) {
    const path = join(folder, 'plugins.json');
    const inPlace = (receipt: PluginReceipt) => withPlace(receipt, folder);
    const schema = z.array(PluginReceipt.transform(inPlace)).max(MAX_RECEIPTS + shipped.length);
    this.#file = new JsonStore<readonly PluginReceipt[]>({ path, schema, initial: () => [] });
  }

  async list(offset = 0): Promise<PiPluginListResult> {
    const receipts = (await this.#read()).toReversed();
    const end = offset + PAGE;
    const items = receipts.slice(offset, end).map((receipt) => this.#view(receipt));
    return { items, nextOffset: end < receipts.length ? end : null };
  }

  /** All packages but those that were removed. */
  async listAll(): Promise<PiPluginSchema[]> {
    const receipts = (await this.#read()).toReversed().filter(({ status }) => status !== 'removed');
    return receipts.map((receipt) => this.#view(receipt));
  }

  async inspect(id: string): Promise<PiPluginSchema> {
    return this.#view(found(await this.#read(), id));
  }

  /** The installed packages with their folders. */
  async inventory(): Promise<{ id: string; path: string; enabled: boolean; source: string; isShipped: boolean }[]> {
    const isShipped = (id: string) => this.shipped.some((own) => own.id === id);
    return (await this.#read()).flatMap(({ id, path, enabled, source, status }) =>
      status === 'installed' && path !== undefined ? [{ id, path, enabled, source, isShipped: isShipped(id) }] : [],
    );
  }

  /** Answers at once; the receipt tells how the installation goes on. */
  async install(request: InstallationRequest): Promise<PiPluginSchema> {
    await this.#start();
    let asked: ReturnType<typeof requestInstallation> | undefined;
    await this.#file.revise((receipts) => {
      const isRunning = receipts.some((receipt) => isPending(receipt) && !this.#unsaved.has(receipt.id));
      asked = requestInstallation(receipts, request, { shipped: this.shipped, isRunning });
      return asked.receipts;
    });
    const { answer, isNew } = asked as ReturnType<typeof requestInstallation>;
    if (isNew) void this.#install(answer);
    return this.#view(answer);
  }

  /** Cancelling keeps a package from being used; its installer runs to its end. Removing keeps the files. */
  async change(id: string, action: PluginAction, enabled = false): Promise<PiPluginSchema> {
    return this.#change(id, (receipt) => {
      if (action === 'cancel') {
        return receipt.status === 'installing' ? { status: 'cancelling', message: messages.cancelling } : {};
      }
      if (isPending(receipt)) throw new Error('Wait for installation to finish, or cancel activation.');
      if (action === 'remove') return { status: 'removed', enabled: false, message: messages.removed };
      if (receipt.status !== 'installed') throw new Error('Only an installed plugin can be enabled or disabled.');
      return { enabled, message: enabled ? messages.enabled : messages.disabled };
    });
  }

  /** Takes in the packages that came with an agent, all or none. Nothing is installed for them. */
  async adoptCopy(...copies: readonly PluginCopy[]): Promise<void> {
    await this.#start();
    await this.#file.revise((receipts) => {
      const added = copies.filter(({ id }) => !receipts.some((receipt) => receipt.id === id));
      if (added.length === 0) return receipts;
      const kept = withRoomFor(added.length, receipts, this.shipped);
      if (kept.length + added.length > MAX_RECEIPTS) throw new Error('Plugin receipt limit reached');
      const installed = { status: 'installed', message: messages.copied } as const;
      const receiptOf = ({ id, folder, enabled }: PluginCopy) =>
        newReceipt({ ...installed, id, source: folder, path: folder, key: `import:${id}`, enabled });
      return [...kept, ...added.map(receiptOf)];
    });
  }

  /** Never fails: how it went is told by the receipt. */
  async #install({ id, source }: PluginReceipt): Promise<void> {
    const tell = (message: string) =>
      this.#change(id, ({ status }) => (status === 'installing' ? { message: cutText(message, { units: 500 }) } : {}));
    const progress = (action: string, type: string) => void tell(`${action}: ${type}`).catch(() => {}); // the end is saved too
    const path = await this.installer(source, join(this.folder, 'packages', id), progress).catch((error) => {
      console.error(`The plug-in ${source} could not be installed:`, error);
      return undefined;
    });
    try {
      await this.#change(id, ({ status }) => {
        if (status === 'cancelling') return { status: 'cancelled', enabled: false, message: messages.cancelled, path };
        if (path === undefined) return { status: 'failed', enabled: false, message: messages.failed };
        return { status: 'installed', enabled: true, message: messages.installed, path };
      });
    } catch (error) {
      console.error(`The receipt of ${source} could not be saved:`, error);
      this.#unsaved.add(id);
    }
  }

  async #change(id: string, change: (receipt: PluginReceipt) => Changes): Promise<PiPluginSchema> {
    await this.#start();
    const receipts = await this.#file.revise((receipts) => {
      const present = found(receipts, id);
      const changes = change(present);
      if (Object.keys(changes).length === 0) return receipts;
      const changed = { ...present, ...changes, updatedAt: now() };
      return receipts.map((receipt) => (receipt === present ? changed : receipt));
    });
    return this.#view(found(receipts, id));
  }

  async #read(): Promise<readonly PluginReceipt[]> {
    await this.#start();
    return this.#file.read();
  }

  /** What a start changes is changed before the first answer. A file that cannot be read now may be mended later. */
  #start(): Promise<unknown> {
    this.#started ??= this.#file
      .revise((receipts) => atStart(receipts, this.shipped))
      .catch((error) => {
        this.#started = undefined;
        throw error;
      });
    return this.#started;
  }

  #view(receipt: PluginReceipt): PiPluginSchema {
    const lost = this.#unsaved.has(receipt.id) && isPending(receipt);
    return PiPluginSchema.parse(
      lost ? { ...receipt, status: 'failed', enabled: false, message: messages.unsaved } : receipt,
    );
  }

  /** Resolves when every change asked for so far has been saved. */
  settled(): Promise<void> {
    return this.#file.settled();
  }
}

/** A data directory can have been moved, with the packages in it and those that came with agents. */
function withPlace(receipt: PluginReceipt, folder: string): PluginReceipt {
  const { id, key, path } = receipt;
  if (path?.split(/[\\/]/).includes(id)) return { ...receipt, path: placeIn(folder, basename(folder), path) };
  if (path === undefined || !key.startsWith('import:')) return receipt;
  const imports = 'agent-transfers';
  return { ...receipt, path: placeIn(join(dirname(folder), imports), imports, path) };
}

function found(receipts: readonly PluginReceipt[], id: string): PluginReceipt {
  const receipt = receipts.find((candidate) => candidate.id === id);
  if (!receipt) throw new Error('Plugin installation not found.');
  return receipt;
}
