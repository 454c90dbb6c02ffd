import { JSON_PAYLOAD_BUDGET } from '../contracts/limits.js';
import { Refusal } from '../contracts/operation.js';
import type {
  OutputEntrySchema,
  OutputGroupsResultSchema,
  OutputGroupsSchema,
  OutputListResultSchema,
  OutputListSchema,
} from '../contracts/outputs/output-listing.js';
import type { OutputReadResultSchema, OutputReadSchema } from '../contracts/outputs/output-reading.js';
import { jsonBytes } from '../contracts/request.js';
import { Held } from '../kernel/held.js';
import { listPage, textIdentity, textPage } from '../kernel/pages.js';
import { Recent } from '../kernel/recent.js';
import { readOutputText } from './content.js';
import { agentGroups, allFiles, directoryEntries } from './listing.js';
import { missingFile, type OutputFolder } from './output-folder.js';
import { withinReply } from './within-reply.js';

type TextSnapshot = Pick<OutputReadResultSchema, 'text' | 'sha256' | 'totalBytes' | 'attribution' | 'revision'>;

/** Where a reading goes on, in what its first page has found. */
interface Places {
  readonly groups: { readonly agentIds: readonly (string | null)[] };
  readonly list: Required<Pick<OutputListSchema, 'directory' | 'flat'>> &
    Pick<OutputListSchema, 'agentId'> & { readonly entries: readonly OutputEntrySchema[] };
  readonly read: { readonly path: string; readonly snapshot: TextSnapshot };
}
type Place = { [Kind in keyof Places]: { kind: Kind; root: string; offset: number } & Places[Kind] }[keyof Places];
type PlaceOf<Kind extends keyof Places> = Extract<Place, { kind: Kind }>;

/** Whoever looks at a long list again and again leaves a cursor each time. */
const contentOf = (place: Place) => {
  switch (place.kind) {
    case 'groups':
      return { content: place.agentIds, bytes: 50 * place.agentIds.length };
    case 'list':
      return { content: place.entries, bytes: 300 * place.entries.length };
    case 'read':
      return { content: place.snapshot, bytes: place.snapshot.totalBytes };
  }
};

const PAGE_SIZE = 10;
const PAGE_CHARS = 700;

/** Lists and texts in pages. The later ones show what was there at the first, whatever has been written since. */
export class Readings {
  readonly #places = new Held<Place>({ maxBytes: 50_000_000, contentOf });
  /** The latest texts: a file whose beginning is read again and again is held once. */
  readonly #texts = new Recent<string, TextSnapshot>(16);

  async groups(
    folder: OutputFolder,
    { cursor }: OutputGroupsSchema,
    existing?: ReadonlySet<string>,
  ): Promise<OutputGroupsResultSchema> {
    const start = { kind: 'groups', root: folder.root } as const;
    const place: PlaceOf<'groups'> = cursor
      ? this.#resume(cursor, start)
      : { ...start, offset: 0, agentIds: await agentGroups(folder, existing) };
    const { items, nextOffset } = listPage(place.agentIds, { offset: place.offset, limit: PAGE_SIZE }, (id) => id);
    return { agentIds: items, ...this.#end(place, nextOffset) };
  }

  async list(
    folder: OutputFolder,
    { directory = '', flat = false, agentId, cursor }: OutputListSchema,
  ): Promise<OutputListResultSchema> {
    if (directory !== '') await folder.find(directory);
    const start = { kind: 'list', root: folder.root, directory, flat, agentId } as const;
    const find = flat ? allFiles : directoryEntries;
    const place: PlaceOf<'list'> = cursor
      ? this.#resume(cursor, start)
      : { ...start, offset: 0, entries: await find(folder, directory, agentId) };
    const maxBytes = JSON_PAYLOAD_BUDGET - jsonBytes(directory);
    const { items, nextOffset } = listPage(
      place.entries,
      { offset: place.offset, limit: PAGE_SIZE, maxBytes },
      (entry) => entry,
    );
    const isTooLarge = jsonBytes(items) > maxBytes; // a single entry, which stands alone so that the reader gets on
    const entries = isTooLarge ? items.map(({ attribution: _, ...entry }) => entry) : items;
    return { directory, entries, ...this.#end(place, nextOffset) };
  }

  async read(folder: OutputFolder, { path, cursor }: OutputReadSchema): Promise<OutputReadResultSchema> {
    const { path: absolute } = await folder.find(path);
    const start = { kind: 'read', root: folder.root, path } as const;
    const place: PlaceOf<'read'> = cursor
      ? this.#resume(cursor, start)
      : { ...start, offset: 0, snapshot: await this.#snapshot(folder, path, absolute) };
    const { text, ...identity } = place.snapshot;
    const { content, nextOffset } = textPage(text, place.offset, { units: PAGE_CHARS });
    return withinReply({ path, text: content, ...identity, ...this.#end(place, nextOffset) });
  }

  async #snapshot(folder: OutputFolder, path: string, absolute: string): Promise<TextSnapshot> {
    const text = (await readOutputText(absolute)) ?? missingFile();
    const identity = textIdentity(text);
    const known = (await folder.manifest.readIfPossible()).files.get(path);
    const published = known?.sha256 === identity.sha256 ? known : undefined;
    const key = JSON.stringify([absolute, identity.sha256, published?.revision]);
    const snapshot = this.#texts.get(key) ?? {
      text,
      ...identity,
      attribution: published?.attribution ?? null,
      revision: published?.revision ?? null,
    };
    this.#texts.set(key, snapshot);
    return snapshot;
  }

  /** Files have moved: what was found before no longer leads to them. */
  forget(): void {
    this.#places.forget();
  }

  #resume<Kind extends keyof Places>(cursor: string, expected: Partial<PlaceOf<Kind>>): PlaceOf<Kind> {
    const place = this.#places.find(cursor);
    const fields = Object.entries(expected);
    if (!place || !fields.every(([field, value]) => place[field as keyof typeof place] === value)) {
      throw new Refusal('INVALID_REQUEST', 'Unknown or mismatched output cursor.');
    }
    return place as PlaceOf<Kind>;
  }

  #end(place: Place, nextOffset: number | null): { nextCursor: string | null; complete: boolean } {
    const nextCursor = nextOffset === null ? null : this.#places.hold({ ...place, offset: nextOffset });
    return { nextCursor, complete: nextCursor === null };
  }
}
