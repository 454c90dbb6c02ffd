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

export const isHtml = ({ mimeType }: MailPart<unknown>): boolean => /^text\/html$/i.test(mimeType);
export const isPlain = ({ mimeType }: MailPart<unknown>): boolean => /^text\/plain$/i.test(mimeType);

interface Judgement<Part> {
  /** Whether it is for reading, and not attached. */
  readonly isText: (part: Part) => boolean;
  readonly isBlank: (text: Part) => Promise<boolean>;
}

/**
 * Each text of a message once, wherever it stands. Where the sender gives it in several forms it is the plain one, unless that
 * is blank: mail programs put an empty text beside a page.
 */
export async function textsOf<Part extends MailPart<Part>>(part: Part, judgement: Judgement<Part>): Promise<Part[]> {
  const { isText, isBlank } = judgement;
  const parts = within(part);
  if (!parts) return isText(part) && !(await isBlank(part)) ? [part] : [];
  const isChoice = /\/alternative$/i.test(part.mimeType);
  const texts: Part[] = [];
  for (const form of isChoice ? byPreference(parts) : parts) {
    texts.push(...(await textsOf(form, judgement)));
    if (isChoice && texts.length > 0) break;
  }
  return texts;
}

/** Plain ones first. Of the others the last is the best. */
function byPreference<Part extends MailPart<Part>>(forms: readonly Part[]): Part[] {
  const hasPlain = (form: Part) => leavesOf(form).some(isPlain);
  return [...forms.filter(hasPlain), ...forms.filter((form) => !hasPlain(form)).reverse()];
}
