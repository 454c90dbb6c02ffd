import { copyFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { atomicFile, moveOver } from '../../kernel/atomic-file.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { removeTree } from '../../kernel/remove-tree.js';

export interface StoredFile {
  readonly fileName: string;
  readonly storedFilePath: string;
}

/** Keeps the files of credentials, a folder for each credential. */
export class CredentialFiles {
  constructor(private readonly folder: string) {}

  async copy(id: string, path: string, name: string | undefined): Promise<StoredFile> {
    // Whoever saves next waits for this, and a pipe may never end.
    if (!(await stat(path)).isFile()) throw new Error(`${path} is not a regular file.`);
    const file = await this.#place(id, name?.trim() || basename(path));
    const staged = `${file.storedFilePath}.tmp`;
    await copyFile(path, staged);
    await moveOver(staged, file.storedFilePath);
    return file;
  }

  async write(id: string, text: string, name: string | undefined): Promise<StoredFile> {
    const file = await this.#place(id, name ?? '');
    await atomicFile(file.storedFilePath, text);
    return file;
  }

  async remove(id: string): Promise<void> {
    await removeTree(join(this.folder, id));
  }

  async #place(id: string, name: string): Promise<StoredFile> {
    const folder = join(this.folder, id);
    await makeFolder(folder);
    const plain = name.replace(/[^\w.-]/g, '_');
    const fileName = ['', '.', '..'].includes(plain) ? 'credential.json' : plain;
    return { fileName, storedFilePath: join(folder, fileName) };
  }
}
