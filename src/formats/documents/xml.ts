export interface Tag {
  /** Without its prefix, which is another in each program that writes such files. */
  readonly name: string;
  readonly kind: 'start' | 'end' | 'empty';
  readonly attributes: string;
  /** Between this tag and the next one. */
  readonly text: string;
}

/** The tags of an XML file one after the other: enough for files of Office, and a tree of them takes much memory. */
export function* tagsOf(xml: string): Generator<Tag> {
  for (const [, end, name = '', attributes = '', empty, text = ''] of xml.matchAll(
    /<(\/?)(?:[\w.-]+:)?([\w.-]+)((?:[^<>"']|"[^"<]*"|'[^'<]*')*?)(\/?)>([^<]*)/g,
  )) {
    yield { name, kind: end ? 'end' : empty ? 'empty' : 'start', attributes, text };
  }
}

/** The value of an attribute, also of one with a prefix, such as "r:id". */
export function attributeOf({ attributes }: Tag, name: string): string | undefined {
  const [, , value] = new RegExp(`\\s${name}=(["'])(.*?)\\1`, 's').exec(attributes) ?? [];
  return value === undefined ? undefined : decoded(value);
}

const named: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };

export const decoded = (text: string): string =>
  text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|(lt|gt|amp|quot|apos));/gi, (asIs, hex, decimal, name) => {
    if (name) return named[name.toLowerCase()] ?? asIs;
    const point = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return point <= 0x10ffff ? String.fromCodePoint(point) : asIs;
  });

/** Where the parts lie that another one names by ids: its file of relations tells it. */
export function targetsOf(relations: string | undefined, folder: string): Map<string, string> {
  const targets = new Map<string, string>();
  for (const tag of tagsOf(relations ?? '')) {
    const [id, target] = [attributeOf(tag, 'Id'), attributeOf(tag, 'Target')];
    if (id !== undefined && target !== undefined)
      targets.set(id, new URL(target, `part:/${folder}/`).pathname.slice(1));
  }
  return targets;
}
