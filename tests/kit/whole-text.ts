interface TextPage {
  readonly content: string;
  readonly nextOffset: number | null;
}

/** Joins a text that the application hands out in pages. Each is asked for with the one before it at hand. */
export async function wholeText<Page extends TextPage>(
  read: (offset: number, last: Page | undefined) => Promise<Page>,
): Promise<string> {
  let text = '';
  let last: Page | undefined;
  for (let offset: number | null = 0; offset !== null; offset = last.nextOffset) {
    last = await read(offset, last);
    text += last.content;
  }
  return text;
}
