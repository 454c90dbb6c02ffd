import { STRUCK } from '../../formats/struck-text.js';

/** A message is a tree: what belongs together stands in one part with others in it. */
export interface MailPart<Part> {
  readonly mimeType: string;
  readonly parts?: readonly Part[] | undefined;
}

/** A message within the message counts as one thing: its words are somebody else's. */
const within = <Part extends MailPart<Part>>({ mimeType, parts }: Part): readonly Part[] | undefined =>
  /^message\//i.test(mimeType) ? undefined : parts;

export const leavesOf = <Part extends MailPart<Part>>(part: Part): readonly Part[] =>
  within(part)?.flatMap((inner) => leavesOf(inner)) ?? [part];

const hasType = (pattern: RegExp) => (part: MailPart<unknown>) => pattern.test(part.mimeType);

export const isHtml = hasType(/^text\/html$/i);
export const isPlain = hasType(/^text\/plain$/i);
const isInvitation = hasType(/^text\/calendar$/i);
/** Whether people can read a part as it is written, or as a page. Very old programs name no kind of text. */
export const isReadable = hasType(/^text\/(?:plain|html|calendar|enriched|richtext|markdown|)$/i);

interface Judgement<Part> {
  /** Whether the part is for reading, and not attached. */
  readonly isText: (part: Part) => boolean;
  /** What people read of the part. */
  readonly read: (text: Part) => Promise<string>;
}

/** Each text of a message that is not blank, wherever it stands: once, where the sender gives it in several forms. */
export async function textsOf<Part extends MailPart<Part>>(part: Part, judgement: Judgement<Part>): Promise<Part[]> {
  const { isText, read } = judgement;
  const parts = within(part);
  if (!parts) return isText(part) && (await read(part)).trim() ? [part] : [];
  const isChoice = /\/alternative$/i.test(part.mimeType);
  const texts: Part[][] = [];
  for (const each of isChoice ? byPreference(parts) : parts) texts.push(await textsOf(each, judgement));
  return isChoice ? chosen(texts, read) : texts.flat();
}

/** Plain forms first. Of the others the last is the best. */
function byPreference<Part extends MailPart<Part>>(forms: readonly Part[]): Part[] {
  const hasPlain = (form: Part) => leavesOf(form).some(isPlain);
  return [...forms.filter(hasPlain), ...forms.filter((form) => !hasPlain(form)).reverse()];
}

/**
 * Mail programs show the page. The plain text beside it is easier to read, unless it is blank, asks to look at the page, or
 * was forgotten when the page was changed. The time of a meeting often stands in its invitation alone.
 */
async function chosen<Part extends MailPart<Part>>(
  forms: readonly Part[][],
  read: Judgement<Part>['read'],
): Promise<Part[]> {
  const [first = [], ...others] = forms.filter((texts) => texts.length > 0 && !texts.every(isInvitation));
  const textOf = async (parts: readonly Part[]) => (await Promise.all(parts.map(read))).join('\n');
  const page = others.find((texts) => texts.some(isHtml));
  const isStale = page && first.every(isPlain) && saysMore(await textOf(page), await textOf(first));
  return [...(isStale ? page : first), ...forms.filter((texts) => texts.every(isInvitation)).flat()];
}

/** Figures count most, and are the same in every form. What was struck out reads in the plain text like the rest. */
function saysMore(page: string, plain: string): boolean {
  const known = new Set(plain.match(/\d+/g));
  if (page.includes(STRUCK) && !plain.includes(STRUCK)) return true;
  return page.length > 2 * plain.length || (page.match(/\d+/g) ?? []).some((figure) => !known.has(figure));
}
