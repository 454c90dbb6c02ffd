import { join } from 'node:path';
import { readRegularFile } from '../regular-file.js';
import { projectFolders } from './project.js';

/** Standing instructions that every session in a folder is given. */
export interface ContextFile {
  readonly path: string;
  readonly content: string;
}

/** The user's own AGENTS.md, then those of the project from its root down to `cwd`, so that the nearest comes last. */
export async function findContextFiles(cwd: string, agentDir: string): Promise<ContextFile[]> {
  const folders = [...new Set([agentDir, ...(await projectFolders(cwd))])];
  const files = await Promise.all(
    folders.map(async (folder) => {
      const path = join(folder, 'AGENTS.md');
      const bytes = await readRegularFile(path).catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'ENOENT') return undefined;
        throw error;
      });
      const content = bytes?.toString() ?? '';
      return content.trim() ? [{ path, content }] : [];
    }),
  );
  return files.flat();
}
