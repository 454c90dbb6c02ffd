import { hash } from 'node:crypto';

export type GitObjectType = 'blob' | 'tree' | 'commit';

export interface GitObject {
  readonly type: GitObjectType;
  readonly content: Buffer;
}

/** A file or a folder in a tree. */
export interface GitEntry {
  readonly name: string;
  readonly isFolder: boolean;
  readonly id: string;
}

export interface GitCommit {
  readonly tree: string;
  readonly parent: string | null;
  /** With its final newline. */
  readonly message: string;
  /** In seconds since 1970. */
  readonly time: number;
}

const AUTHOR = 'vuduzuzo <vuduzuzo@localhost>';

/** The bytes from which an object gets its name, and which are stored. */
export const encoded = ({ type, content }: GitObject): Buffer =>
  Buffer.concat([Buffer.from(`${type} ${content.length}\0`), content]);

export const idOf = (bytes: Uint8Array): string => hash('sha1', bytes);

/** Objects that name one another, before they are written. */
export class GitObjects {
  readonly bytes = new Map<string, Buffer>();

  add(type: GitObjectType, content: Buffer): string {
    const bytes = encoded({ type, content });
    const id = idOf(bytes);
    this.bytes.set(id, bytes);
    return id;
  }
}

/** The reverse of `encoded`. */
export function decoded(bytes: Buffer): GitObject {
  const end = bytes.indexOf(0);
  const [type] = bytes.toString('latin1', 0, end).split(' ');
  if (type !== 'blob' && type !== 'tree' && type !== 'commit') throw new Error(`Unknown Git object "${type}".`);
  return { type, content: bytes.subarray(end + 1) };
}

export function encodedTree(entries: readonly GitEntry[]): Buffer {
  const key = ({ name, isFolder }: GitEntry) => Buffer.from(isFolder ? `${name}/` : name); // other orders are invalid
  const sorted = [...entries].sort((left, right) => Buffer.compare(key(left), key(right)));
  return Buffer.concat(
    sorted.flatMap(({ name, isFolder, id }) => [
      Buffer.from(`${isFolder ? '40000' : '100644'} ${name}\0`),
      Buffer.from(id, 'hex'),
    ]),
  );
}

export function* entriesOf(tree: Buffer): Generator<GitEntry> {
  for (let start = 0; start < tree.length; ) {
    const end = tree.indexOf(0, start);
    const space = tree.indexOf(' ', start);
    yield {
      name: tree.toString('utf8', space + 1, end),
      isFolder: tree.toString('latin1', start, space) === '40000',
      id: tree.toString('hex', end + 1, end + 21),
    };
    start = end + 21;
  }
}

export const commitOf = ({ tree, parent, message, time }: GitCommit): Buffer =>
  Buffer.from(
    [
      `tree ${tree}`,
      ...(parent === null ? [] : [`parent ${parent}`]),
      `author ${AUTHOR} ${time} +0000`,
      `committer ${AUTHOR} ${time} +0000`,
      '',
      message,
    ].join('\n'),
  );

export function readCommit(content: Buffer): GitCommit {
  const text = content.toString('utf8');
  const end = text.indexOf('\n\n');
  const head = text.slice(0, end);
  const field = (pattern: RegExp) => pattern.exec(head)?.[1];
  const tree = field(/^tree ([0-9a-f]{40})$/m);
  const time = field(/^author .*> (\d+) [+-]\d{4}$/m);
  if (end < 0 || tree === undefined || time === undefined) throw new Error('Unreadable Git commit.');
  return {
    tree,
    parent: field(/^parent ([0-9a-f]{40})$/m) ?? null,
    message: text.slice(end + 2),
    time: Number(time),
  };
}
