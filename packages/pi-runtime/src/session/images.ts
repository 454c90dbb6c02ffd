import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ImagePart, Message, TextPart } from '../types.js';

const REFERENCE = /^sha256:([0-9a-f]{64})$/;
type Part = TextPart | ImagePart;

/** Keeps the bytes of pictures beside a conversation, so that its text stays small enough for its readers. */
export class ImageFolder {
  constructor(private readonly folder: string) {}

  /** Gives the parts with references in the place of the bytes. */
  keep(content: readonly Part[]): Promise<Part[]> {
    return Promise.all(content.map((part) => (part.type === 'image' ? this.save(part) : part)));
  }

  /** Gives the message as it was before `keep`. */
  async load<Any extends Message>(message: Any): Promise<Any> {
    if (message.role === 'assistant' || typeof message.content === 'string') return message;
    if (!message.content.some((part) => part.type === 'image')) return message;
    const content = await Promise.all(message.content.map((part) => (part.type === 'image' ? this.read(part) : part)));
    return { ...message, content };
  }

  private async save(image: ImagePart): Promise<ImagePart> {
    if (REFERENCE.test(image.data)) return image;
    const bytes = Buffer.from(image.data, 'base64');
    const hash = createHash('sha256').update(bytes).digest('hex');
    const path = join(this.folder, hash);
    const staged = `${path}.${randomUUID()}.tmp`;
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    await writeFile(staged, bytes, { mode: 0o600 });
    await rename(staged, path);
    return { ...image, data: `sha256:${hash}` };
  }

  private async read(image: ImagePart): Promise<Part> {
    const hash = REFERENCE.exec(image.data)?.[1];
    if (!hash) return image;
    try {
      return { ...image, data: await readFile(join(this.folder, hash), 'base64') };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      return { type: 'text', text: '[The picture that was here has been deleted.]' };
    }
  }
}
