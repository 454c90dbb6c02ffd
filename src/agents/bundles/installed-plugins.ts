import { identityOf, type PackageIdentity } from './package-identity.js';

/** A package that agents here can load already. */
export interface InstalledPlugin {
  readonly id: string;
  readonly path: string;
  readonly enabled: boolean;
  /** The package comes with the application, each version of which has other files of it. They work nowhere else. */
  readonly isShipped: boolean;
}

export interface KnownPlugin extends PackageIdentity {
  readonly id: string;
  readonly enabled: boolean;
  readonly isShipped: boolean;
}

export async function knownPlugins(installed: readonly InstalledPlugin[]): Promise<KnownPlugin[]> {
  const known: KnownPlugin[] = [];
  for (const { path, ...plugin } of installed) known.push({ ...plugin, ...(await identityOf(path)) });
  return known;
}

/** The installed package with the same files, or what another version of the application had in its place. */
export const findSame = (
  known: readonly KnownPlugin[],
  { fingerprint, name }: PackageIdentity,
): KnownPlugin | undefined =>
  known.find((plugin) => fingerprint !== undefined && plugin.fingerprint === fingerprint) ??
  known.find((plugin) => plugin.isShipped && name !== undefined && plugin.name === name);

/** Whether a package with other files has the same name. */
export const hasNamesake = (known: readonly KnownPlugin[], { name }: PackageIdentity): boolean =>
  name !== undefined && known.some((plugin) => plugin.name === name);

export const stateOf = ({ enabled }: Pick<KnownPlugin, 'enabled'>): string => (enabled ? 'enabled' : 'disabled');
