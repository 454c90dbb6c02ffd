import { textOfHtml } from '../../formats/html-text.js';
import { threadWork } from '../../kernel/threads/thread-work.js';

/** Of all pages in one message. What a sender can write takes a second to turn into text. */
const MAX_HTML = 200_000;

interface MailText {
  readonly text: string;
  readonly isHtml: boolean;
}

export const work = threadWork({
  readable(texts: readonly MailText[]) {
    let room = MAX_HTML;
    return texts.map(({ text, isHtml }) => {
      if (!isHtml) return { text, isCut: false };
      const page = text.slice(0, room);
      room -= page.length;
      return { text: textOfHtml(page), isCut: page !== text };
    });
  },
});
