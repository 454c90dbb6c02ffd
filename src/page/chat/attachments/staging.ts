import { MAX_CHAT_FILES, MAX_CHAT_IMAGES } from '../../../contracts/executions/attachments.js';
import { isBusy } from '../../shared/chat-store.js';
import { Store } from '../../shared/store.js';
import type { ChatStore } from '../store/chat-store.js';
import { isChatImageFile, readChatFile, readChatImage } from './read-attachment.js';

/** Reads files into the next message of a chat, one batch at a time. A batch comes in whole or not at all. */
export class Staging extends Store<{ isReading: boolean; error: string }> {
  #isOver = false;

  constructor(
    private readonly chats: ChatStore,
    private readonly agentId: string,
  ) {
    super({ isReading: false, error: '' });
  }

  /** Another conversation is shown: what is still being read belongs to none. */
  end(): void {
    this.#isOver = true;
  }

  forget(): void {
    this.set({ error: '' });
  }

  async addImages(selected: readonly File[]): Promise<void> {
    const before = this.chats.get(this.agentId).draftImages;
    if (before.length + selected.length > MAX_CHAT_IMAGES) return this.#refuse('Attach up to 4 images per message.');
    const images = await this.#read(selected, readChatImage, 'Could not read images.');
    if (!images || this.chats.get(this.agentId).draftImages !== before) return;
    this.chats.setImages(this.agentId, [...before, ...images]);
  }

  /** A file takes the place of one with the same name. */
  async addFiles(selected: readonly File[]): Promise<void> {
    const before = this.chats.get(this.agentId).draftFiles;
    if (before.length + selected.length > MAX_CHAT_FILES) return this.#refuse('Upload up to 4 files per message.');
    const files = await this.#read(selected, readChatFile, 'Could not read files.');
    if (!files || this.chats.get(this.agentId).draftFiles !== before) return;
    const byName = new Map([...before, ...files].map((file) => [file.name, file]));
    this.chats.setFiles(this.agentId, [...byName.values()]);
  }

  async drop(files: readonly File[]): Promise<void> {
    const isImage = new Set(files.filter(isChatImageFile));
    await this.addImages([...isImage]);
    const error = isImage.size > 0 && this.state.error;
    await this.addFiles(files.filter((file) => !isImage.has(file)));
    if (error && !this.state.error) this.set({ error }); // the images are missing, whatever became of the rest
  }

  #refuse(error: string): void {
    if (!this.#isClosed()) this.set({ error });
  }

  /** Undefined when nothing of it is to be used. */
  async #read<Item>(
    selected: readonly File[],
    read: (file: File) => Promise<Item>,
    failure: string,
  ): Promise<Item[] | undefined> {
    if (!selected.length || this.#isClosed()) return undefined;
    this.set({ isReading: true, error: '' });
    try {
      const items = await Promise.all(selected.map(read));
      return this.#isOver ? undefined : items;
    } catch (error) {
      this.set({ error: (error as Error).message || failure });
      return undefined;
    } finally {
      this.set({ isReading: false });
    }
  }

  #isClosed(): boolean {
    return this.state.isReading || this.#isOver || isBusy(this.chats.get(this.agentId));
  }
}
