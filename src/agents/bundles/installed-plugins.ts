import { identityOf, type PackageIdentity } from './package-identity.js';

/** A package that agents here can load already. */
export interface InstalledPlugin {
  readonly id: string;
  readonly path: string;
  readonly enabled: boolean;
}

export interface KnownPlugin extends PackageIdentity {
  readonly id: string;
  readonly enabled: boolean;
}

export async function knownPlugins(installed: readonly InstalledPlugin[]): Promise<KnownPlugin[]> {
  const known: KnownPlugin[] = [];
  for (const { id, path, enabled } of installed) known.push({ id, enabled, ...(await identityOf(path)) });
  return known;
}

/** The installed package with the same files. */
export const findSame = (known: readonly KnownPlugin[], { fingerprint }: PackageIdentity): KnownPlugin | undefined =>
  fingerprint === undefined ? undefined : known.find((plugin) => plugin.fingerprint === fingerprint);

/** Whether a package with other files has the same name. */
export const hasNamesake = (known: readonly KnownPlugin[], { name }: PackageIdentity): boolean =>
  name !== undefined && known.some((plugin) => plugin.name === name);

export const stateOf = ({ enabled }: Pick<KnownPlugin, 'enabled'>): string => (enabled ? 'enabled' : 'disabled');
