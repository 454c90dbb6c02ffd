import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { PiPluginSchema } from '../../contracts/skills/plugins.js';

/** An installation as its file has it. */
export const PluginReceipt = PiPluginSchema.extend({
  /** Who asked for it: a repeated request finds its receipt by this. */
  key: z.string(),
  /** The folder of the installed package. */
  path: z.string().optional(),
});
export type PluginReceipt = z.output<typeof PluginReceipt>;

/** A package that comes with the application. */
export interface ShippedPlugin {
  readonly id: string;
  /** "npm:", the name of the package, "@" and its version. */
  readonly source: string;
  readonly path: string;
}

export const MAX_RECEIPTS = 100;

export const messages = {
  shipped: 'Included with the application. Available in Global Resources; Agent Settings controls selection.',
  installing: 'Installing Pi package…',
  installed: 'Installed in Global Resources. Enable it in Agent Settings to use it.',
  failed:
    'Installation failed. Check the source, network, npm/git availability and Pi package resources, then retry. Cached files may remain.',
  cancelled: 'Activation cancelled. Installer finished; cached files may remain.',
  cancelling: 'Activation cancelled; waiting for the native installer to finish. Installation scripts are not undone.',
  interrupted: 'Installation interrupted. Retry installation; cached files may remain.',
  shippedAgain: 'Bundled plugin enabled for the next Agent execution.',
  enabled: 'Enabled for the next Agent execution.',
  disabled: 'Disabled for the next Agent execution.',
  removed: 'Removed from the active list. Cached files remain.',
  copied: 'Copied from Agent bundle; confirm external dependencies before use.',
  unsaved: 'Installation could not be saved. Check application storage and restart before retrying.',
} as const;

export const now = (): string => new Date().toISOString();

export const newReceipt = (fields: Omit<PluginReceipt, 'createdAt' | 'updatedAt'>): PluginReceipt => {
  const createdAt = now();
  return { ...fields, createdAt, updatedAt: createdAt };
};

export const isPending = ({ status }: PluginReceipt): boolean => status === 'installing' || status === 'cancelling';

const withoutVersion = (source: string): string => source.slice(0, source.lastIndexOf('@'));

type Receipts = readonly PluginReceipt[];

/**
 * The receipts as they are at a start: nothing is under way, and what comes with the application is there, unless the user
 * has installed the same package. The same list when nothing has changed.
 */
export function atStart(receipts: Receipts, shipped: readonly ShippedPlugin[]): Receipts {
  const known = receipts.map((receipt): PluginReceipt => {
    if (isPending(receipt)) {
      return { ...receipt, status: 'interrupted', enabled: false, message: messages.interrupted, updatedAt: now() };
    }
    const { path, source } = shipped.find(({ id }) => id === receipt.id) ?? receipt;
    const isSame = path === receipt.path && source === receipt.source;
    return isSame ? receipt : { ...receipt, path, source, updatedAt: now() };
  });
  const missing = shipped.filter(({ id, source }) => {
    const name = withoutVersion(source);
    return !receipts.some((held) => held.id === id || held.source === name || held.source.startsWith(`${name}@`));
  });
  if (missing.length === 0 && known.every((receipt, index) => receipt === receipts[index])) return receipts;
  const installed = { status: 'installed', enabled: true, message: messages.shipped } as const;
  return [...known, ...missing.map((plugin) => newReceipt({ ...plugin, ...installed, key: `bundled:${plugin.id}` }))];
}

/** Removed packages stay in the list until others need their room, the oldest first. */
export function withRoomFor(count: number, receipts: Receipts, shipped: readonly ShippedPlugin[]): Receipts {
  const removed = receipts.filter(({ id, status }) => status === 'removed' && !shipped.some((own) => own.id === id));
  const forgotten = removed.slice(0, Math.max(0, receipts.length + count - MAX_RECEIPTS));
  return receipts.filter((receipt) => !forgotten.includes(receipt));
}

export interface InstallationRequest {
  readonly source: string;
  /** Repeated by whoever is not sure that the first request arrived. */
  readonly key: string;
}

export interface Installations {
  readonly shipped: readonly ShippedPlugin[];
  readonly isRunning: boolean;
}

/** The receipts with the one that answers the request. It is new, with the status "installing", when there is work to do. */
export function requestInstallation(
  receipts: Receipts,
  { source, key }: InstallationRequest,
  { shipped, isRunning }: Installations,
): { readonly receipts: Receipts; readonly answer: PluginReceipt; readonly isNew: boolean } {
  const repeated = receipts.find((receipt) => receipt.key === key);
  if (repeated && repeated.source !== source) throw new Error('This retry key belongs to another source.');
  if (repeated) return { receipts, answer: repeated, isNew: false };

  const plugin = shipped.find((candidate) => [candidate.source, withoutVersion(candidate.source)].includes(source));
  const own = receipts.find(({ id }) => id === plugin?.id);
  if (own) {
    const back = { status: 'installed', enabled: true, message: messages.shippedAgain, updatedAt: now() } as const;
    const answer = { ...own, ...back };
    return { receipts: receipts.map((receipt) => (receipt === own ? answer : receipt)), answer, isNew: false };
  }
  const same = receipts.find((held) => held.source === source && (isPending(held) || held.status === 'installed'));
  if (same) return { receipts, answer: same, isNew: false };

  if (isRunning) throw new Error('Another installation is running. Wait for it to finish.');
  const kept = withRoomFor(1, receipts, shipped);
  const installed = kept.filter(({ id }) => !shipped.some((candidate) => candidate.id === id));
  if (installed.length >= MAX_RECEIPTS) throw new Error('The installation receipt limit has been reached.');
  const begun = { status: 'installing', enabled: false, message: messages.installing } as const;
  const answer = newReceipt({ id: randomUUID(), source, key, ...begun });
  return { receipts: [...kept, answer], answer, isNew: true };
}
