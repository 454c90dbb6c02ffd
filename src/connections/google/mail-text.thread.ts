import { textOfHtml } from '../../formats/html-text.js';
import { threadWork } from '../../kernel/threads/thread-work.js';

/** What a sender can write takes a second to turn into text. */
const MAX_HTML = 200_000;

export const work = threadWork({
  readable(html: string) {
    return { text: textOfHtml(html.slice(0, MAX_HTML)), isCut: html.length > MAX_HTML };
  },
});
