import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Tool } from '../types.js';

/** A folder with these files that goes away with the test. */
export async function testFolder(files: Readonly<Record<string, string | Uint8Array>> = {}): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'pi-tools-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), content);
  }
  return folder;
}

/** What the model reads of a call. */
export async function textOf(tool: Tool, args: Record<string, unknown>, signal?: AbortSignal): Promise<string> {
  const { content } = await tool.execute('call', args, signal);
  return content.map((part) => (part.type === 'text' ? part.text : `<${part.mimeType}>`)).join('\n');
}
