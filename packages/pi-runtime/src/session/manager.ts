import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { ImagePart, Message, StreamEvent, TextPart } from '../types.js';
import { Draft } from './draft.js';
import {
  type EntryContent,
  type MessageEntry,
  parseSessionEntries,
  type SessionEntry,
  type SessionHeader,
} from './entries.js';
import { SessionFile } from './session-file.js';
import { SideFiles, sideFolder } from './side-files.js';

const isFileName = (id: string) => /^[\w-]+$/.test(id);

interface Storage {
  readonly file: SessionFile;
  readonly draft: Draft;
  readonly side: SideFiles;
}

/** One conversation, in a file or in memory. It outlives the agent sessions that continue it. */
export class SessionManager {
  private readonly listeners = new Set<(entry: SessionEntry) => void>();
  /** What is in the list and not yet in the file. */
  private waiting: readonly SessionEntry[] = [];

  private constructor(
    private readonly id: string,
    readonly cwd: string,
    private readonly list: SessionEntry[] = [],
    private readonly storage?: Storage,
  ) {}

  static inMemory(cwd: string = process.cwd()): SessionManager {
    return new SessionManager(randomUUID(), cwd);
  }

  /** Continues the conversation of that id when the folder has one. */
  static create(cwd: string, folder: string, { id = randomUUID() }: { id?: string } = {}): SessionManager {
    if (!isFileName(id)) throw new Error(`"${id}" cannot name a conversation.`);
    const path = join(folder, `session_${id}.jsonl`);
    if (!existsSync(path)) {
      const header: SessionHeader = { type: 'session', id, timestamp: new Date().toISOString() };
      if (!existsSync(cwd)) throw new Error(`The folder ${cwd} is away.`); // or a disk that comes back would hide the conversation
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      SessionFile.create(path, JSON.stringify(header));
    }
    return SessionManager.open(path, folder, cwd);
  }

  static open(path: string, folder: string = dirname(path), cwd: string = process.cwd()): SessionManager {
    const file = new SessionFile(path);
    const [header, ...entries] = parseSessionEntries(file.read());
    if (header?.type !== 'session' || !isFileName(header.id)) {
      throw new Error(`${basename(path)} does not begin like a conversation.`);
    }
    file.mend();
    const side = sideFolder(folder, header.id);
    mkdirSync(side, { recursive: true, mode: 0o700 });
    const storage = { file, draft: new Draft(join(side, 'draft.jsonl')), side: new SideFiles(side) };
    const manager = new SessionManager(header.id, cwd, entries as SessionEntry[], storage);

    const unsaved = storage.draft.recover(manager.lastMessageId);
    if (unsaved) manager.append({ type: 'message', message: unsaved });
    return manager;
  }

  getSessionId(): string {
    return this.id;
  }

  /** Whether the file holds what this object knows. Somebody may have edited it, or moved it away. */
  get isCurrent(): boolean {
    return this.storage?.file.isCurrent ?? true;
  }

  get entries(): readonly SessionEntry[] {
    return this.list;
  }

  /** Tells of every entry, once it is safe. */
  subscribe(listener: (entry: SessionEntry) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  appendCustomEntry(customType: string, data: unknown): string {
    return this.append({ type: 'custom', customType, data }).id;
  }

  append(content: EntryContent): SessionEntry {
    const parentId = this.list.at(-1)?.id ?? null;
    const entry: SessionEntry = { id: randomUUID(), parentId, timestamp: new Date().toISOString(), ...content };
    // Programs take a changed file for a changed conversation: what it cost goes with the next thing that is said.
    const unwritten = [...this.waiting, entry];
    if (entry.type !== 'usage') {
      const lines = unwritten.map((each) => JSON.stringify(each)).join('\n');
      // Who hears of the user's words forgets where else they are.
      this.storage?.file.append(lines, { last: entry.type === 'message' && entry.message.role === 'user' });
    }
    this.waiting = entry.type === 'usage' ? unwritten : [];
    this.list.push(entry);
    if (entry.type === 'message') this.storage?.draft.close();
    for (const listener of [...this.listeners]) listener(entry);
    return entry;
  }

  /** From here on whoever opens the conversation next finds the message, also when this process is killed. */
  begin(message: Message): void {
    this.storage?.draft.put(this.lastMessageId, message);
  }

  /** The answer that was begun goes on. */
  hear(event: StreamEvent): void {
    this.storage?.draft.add(event);
  }

  /** Gives the parts as a message of the user in this conversation holds them: what was said stays whole. */
  async keepPictures(content: (TextPart | ImagePart)[]): Promise<(TextPart | ImagePart)[]> {
    return this.storage?.side.keep(content, { longTexts: false }) ?? content;
  }

  /** Gives the parts as the result of a tool holds them. */
  async keepResult(content: (TextPart | ImagePart)[]): Promise<(TextPart | ImagePart)[]> {
    return this.storage?.side.keep(content, { longTexts: true }) ?? content;
  }

  /** Gives messages of this conversation with all their pictures and texts. */
  async load(messages: readonly Message[]): Promise<Message[]> {
    return this.storage?.side.load(messages) ?? [...messages];
  }

  private get lastMessageId(): string | null {
    return this.list.findLast((entry): entry is MessageEntry => entry.type === 'message')?.id ?? null;
  }
}
