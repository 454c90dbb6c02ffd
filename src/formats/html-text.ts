import sanitize from 'sanitize-html';

const blocks =
  /<(?=\/?(?:address|article|aside|blockquote|br|dd|div|dl|dt|figure|footer|form|h[1-6]|header|hr|li|main|nav|ol|p|pre|section|table|tr|ul)\b)/gi;
/** "2" and "500 GB" in cells side by side must not be read as "2500 GB". Their end tags can be left out. */
const cells = /<t[dh]\b/gi;
const entities: Readonly<Record<string, string>> = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&amp;': '&' };

/** Text that was written for a page, as it is read there. */
export const unescaped = (text: string): string =>
  text.replace(/&(?:lt|gt|quot|amp);/g, (entity) => entities[entity] ?? entity);

/** What a page says, without its marks. Blocks stand on lines of their own, and cells of a table are kept apart by tabs. */
export function textOfHtml(html: string): string {
  const marked = html
    .replace(/[\f\v]/g, ' ')
    .replace(blocks, '\n<')
    .replace(cells, '\v$&')
    .replace(/<sup\b/gi, '\f$&');
  const text = sanitize(marked, {
    allowedTags: [],
    nonTextTags: ['script', 'style', 'textarea', 'option', 'noscript', 'template', 'svg', 'head', 'title'],
  });
  return unescaped(text)
    .replace(/(?<=\d)\f(?=\d)/g, '^') // 10 to the sixth is not 106, nor are 19 dollars and 99 cents 1999
    .replaceAll('\f', '')
    .replace(/[^\S\n]+/g, (gap) => (gap.includes('\v') ? '\t' : ' '))
    .replace(/[ \t]?\n[ \t\n]*/g, (gap) => (gap.split('\n').length > 2 ? '\n\n' : '\n'))
    .trim();
}
