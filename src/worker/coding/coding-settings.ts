import { join, resolve } from 'node:path';
import { SettingsManager } from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { CacheSettingsSchema } from '../../contracts/models/cache.js';
import { textFile } from '../../kernel/text-file.js';

/** The agent's own settings last as long as the session; those of the project are only read. */
export async function codingSettings(
  project: string,
  { coding, sharedPiPackages = [] }: Pick<AgentContext, 'coding' | 'sharedPiPackages'>,
  { warming, showNotices }: CacheSettingsSchema,
): Promise<SettingsManager> {
  const { packages = [], skills = [], extensions = [] } = coding ?? {};
  const inProject = (path: string) => resolve(project, path);
  let own = JSON.stringify({
    packages: [...sharedPiPackages, ...packages.map((source) => (source.startsWith('.') ? inProject(source) : source))],
    skills: skills.map(inProject),
    extensions: extensions.map(inProject),
    cacheWarming: warming,
    showCacheMissNotices: showNotices,
  });
  const withLock: Parameters<typeof SettingsManager.fromStorage>[0]['withLock'] = async (scope, change) => {
    if (scope === 'global') {
      own = change(own) ?? own;
      return;
    }
    const text = (await textFile(join(project, '.pi', 'settings.json'))) ?? undefined;
    const changed = change(text);
    if (changed !== undefined && changed !== text) {
      throw new Error(
        'Change project Pi settings through the project file; change vuduzuzo sources in Agent settings.',
      );
    }
  };
  return SettingsManager.fromStorage({ withLock }, { projectTrusted: true });
}
