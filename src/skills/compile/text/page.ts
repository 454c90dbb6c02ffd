import sanitize from 'sanitize-html';
import { textOfHtml, unescaped } from '../../../formats/html-text.js';

const beginOfPage = /^\ufeff?\s*(?:<\?[^>]*>\s*)?(?:<!--[^>]*-->\s*)?<(?:!doctype html|html)\b/i;
/** Leads elsewhere, or belongs to the screen. Only what has the title of the page is a part of it. */
const surroundings = /<(nav|header|footer|aside|button)\b(?:(?!<h1\b)[\s\S])*?<\/\1>/gi;
const heading = /<h([1-4])\b[^>]*>([\s\S]*?)<\/h\1>/gi;
const example = /(<pre\b[\s\S]*?<\/pre>)/i;

/** What a web page says, with its headings and examples as Markdown has them; undefined for every other text. */
export function markdownOfPage(text: string): string | undefined {
  if (!beginOfPage.test(text)) return undefined;
  const [, title = ''] = /<title\b[^>]*>([^<]*)/i.exec(text) ?? [];
  const [content] = /<(main|article)\b[\s\S]*<\/\1>/i.exec(text) ?? [text];
  const pieces = content.split(example).map((piece) => (example.test(piece) ? codeOf(piece) : wordsOf(piece)));
  const words = pieces.filter(Boolean).join('\n\n');
  return /^#{1,2} /m.test(words) ? words : `# ${textOfHtml(title)}\n\n${words}`;
}

const wordsOf = (html: string): string =>
  textOfHtml(
    html
      .replace(surroundings, '')
      .replace(heading, (_, level: string, words: string) => `<p>${'#'.repeat(Number(level))} ${textOfHtml(words)}</p>`)
      .replace(/<li\b[^>]*>/gi, '$&- '),
  ).replace(/^(#{1,4} .*?)\s*[#¶§]$/gm, '$1'); // by which a heading links to itself

const codeOf = (html: string): string => `\`\`\`\n${unescaped(sanitize(html, { allowedTags: [] })).trim()}\n\`\`\``;
