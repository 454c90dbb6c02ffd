import sanitize from 'sanitize-html';

const blocks =
  /<(?=\/?(?:address|article|aside|blockquote|br|dd|div|dl|dt|figure|footer|form|h[1-6]|header|hr|li|main|nav|ol|p|pre|section|table|tr|ul)\b)/gi;
const entities: Readonly<Record<string, string>> = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&amp;': '&' };

/** Text that was written for a page, as it is read there. */
export const unescaped = (text: string): string =>
  text.replace(/&(?:lt|gt|quot|amp);/g, (entity) => entities[entity] ?? entity);

/** What a page says, without its marks. Blocks stand on lines of their own. */
export function textOfHtml(html: string): string {
  const text = sanitize(html.replace(blocks, '\n<'), {
    allowedTags: [],
    nonTextTags: ['script', 'style', 'textarea', 'option', 'noscript', 'template', 'svg', 'head', 'title'],
  });
  return unescaped(text)
    .replace(/[^\S\n]+/g, ' ')
    .replace(/ ?\n[ \n]*/g, (gap) => (gap.split('\n').length > 2 ? '\n\n' : '\n'))
    .trim();
}
