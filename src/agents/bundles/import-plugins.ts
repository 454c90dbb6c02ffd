import { join } from 'node:path';
import type { AgentImportReviewSchema } from '../../contracts/agents/bundles.js';
import { derivedId } from '../../kernel/derived-id.js';
import type { PluginCopy } from '../../skills/service.js';
import type { TransferServices } from './agent-transfer.js';
import { findSame, hasNamesake, stateOf } from './installed-plugins.js';
import type { OpenedImport } from './open-import.js';

/** Finds each package of the bundle among the installed ones, or registers its copy. Nothing of it runs. */
export async function importPlugins(
  { skills }: TransferServices,
  { plugins, known: installed }: Pick<OpenedImport, 'plugins' | 'known'>,
  review: AgentImportReviewSchema,
  folder: string,
): Promise<{ selected: string[]; checks: string[] }> {
  const idOf = (root: string) => derivedId(`plugin:${folder}:${root}`);
  const own = new Set(plugins.map(({ root }) => idOf(root)));
  const known = installed.filter(({ id }) => !own.has(id)); // an earlier try has registered them
  const selected = new Set<string>();
  const copies: PluginCopy[] = [];
  const checks: string[] = [];
  for (const { root, enabled, fingerprint, name } of plugins) {
    const isWanted = review.plugins.includes(root) && enabled !== false;
    const same = findSame(known, { fingerprint, name });
    if (same) {
      if (isWanted) selected.add(same.id);
      checks.push(
        `Plugin ${name ?? root}: identical content already installed; reused and ${stateOf(same)} setting preserved.`,
      );
      continue;
    }
    const id = idOf(root);
    const isConflict = hasNamesake(known, { fingerprint, name });
    const copy = { id, enabled: isWanted && !isConflict, isShipped: false, fingerprint, name };
    copies.push({ id, folder: join(folder, root), enabled: copy.enabled });
    if (isWanted) selected.add(id);
    if (!isConflict) known.push(copy);
    else {
      checks.push(
        `Plugin ${name}: same name, different content. Copied disabled; existing plugin remains active. Review in Configuration.`,
      );
    }
  }
  await skills.plugins.adoptCopy(...copies);
  return { selected: [...selected], checks };
}
