import { createHash, randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { moveOver } from '../move-over.js';
import { readRegularFile } from '../regular-file.js';
import type { ImagePart, Message, TextPart } from '../types.js';

const REFERENCE = /^sha256:([0-9a-f]{64})$/;
/** Longer texts lie beside the conversation, with so much of their beginning left in it. */
const LONG_TEXT = 8192;
const BEGINNING = 1800;
type Part = TextPart | ImagePart;

/** Where pictures, long texts and the message that is being said lie. Belongs to the conversation and goes with it. */
export const sideFolder = (folder: string, sessionId: string): string => join(folder, `${sessionId}.files`);

/** The file there that holds a picture of a message; none while the message has it itself. */
export const pictureFile = ({ data }: ImagePart): string | undefined => REFERENCE.exec(data)?.[1];

/** Keeps beside a conversation what would make its file too large for its readers: each piece under its SHA-256. */
export class SideFiles {
  /** The long texts of the last messages that were loaded: the next request begins with the same. */
  private texts = new Map<string, string>();

  constructor(private readonly folder: string) {}

  /** Gives the parts with references in the place of pictures and, in the result of a tool, of long texts. */
  keep(content: readonly Part[], { longTexts }: { longTexts: boolean }): Promise<Part[]> {
    return Promise.all(
      content.map((part) => {
        if (part.type === 'image') return this.keepImage(part);
        return longTexts && part.text.length > LONG_TEXT ? this.keepText(part) : part;
      }),
    );
  }

  /** Gives the messages as they were before `keep`. */
  async load(messages: readonly Message[]): Promise<Message[]> {
    const texts = new Map<string, string>();
    const loaded = await Promise.all(messages.map((message) => this.loadMessage(message, texts)));
    this.texts = texts;
    return loaded;
  }

  private async loadMessage(message: Message, texts: Map<string, string>): Promise<Message> {
    if (message.role === 'assistant' || typeof message.content === 'string') return message;
    if (!message.content.some((part) => part.type === 'image' || part.whole)) return message;
    return { ...message, content: await Promise.all(message.content.map((part) => this.loadPart(part, texts))) };
  }

  private async keepImage(image: ImagePart): Promise<ImagePart> {
    if (pictureFile(image)) return image;
    return { ...image, data: `sha256:${await this.save(Buffer.from(image.data, 'base64'))}` };
  }

  private async keepText({ text, ...part }: TextPart): Promise<TextPart> {
    const bytes = Buffer.from(text);
    const beginning = Buffer.from(text.slice(0, BEGINNING)).toString(); // without half a character
    const rest = `[${text.length - BEGINNING} more characters lie beside the conversation.]`;
    const whole = { sha256: await this.save(bytes), length: text.length, bytes: bytes.length };
    return { ...part, text: `${beginning}\n${rest}`, whole };
  }

  private async save(bytes: Buffer): Promise<string> {
    const hash = createHash('sha256').update(bytes).digest('hex');
    const path = join(this.folder, hash);
    const staged = `${path}.${randomUUID()}.tmp`;
    await writeFile(staged, bytes, { mode: 0o600, flush: true });
    await moveOver(staged, path);
    return hash;
  }

  private async loadPart(part: Part, texts: Map<string, string>): Promise<Part> {
    const hash = part.type === 'image' ? pictureFile(part) : part.whole?.sha256;
    if (!hash) return part;
    const path = join(this.folder, hash);
    try {
      if (part.type === 'image') return { ...part, data: (await readRegularFile(path)).toString('base64') };
      const text = this.texts.get(hash) ?? (await readRegularFile(path)).toString();
      texts.set(hash, text);
      const { whole: _whole, ...others } = part;
      return { ...others, text };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      // Of a text, its beginning is still there.
      return part.type === 'image' ? { type: 'text', text: '[The picture that was here has been deleted.]' } : part;
    }
  }
}
