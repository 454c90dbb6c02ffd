/** Browsers draw no deeper elements. Their parsers take seconds for thousands. */
const MAX_DEPTH = 500;

/** Elements that hold nothing, and those that end where the next of their kind begins. */
const closeThemselves = new Set(
  (
    'area base br col embed hr img input link meta param source track wbr ' +
    'p li dt dd option optgroup tr td th thead tbody tfoot colgroup rp rt html head body'
  ).split(' '),
);
/** Elements in which no HTML stands. */
const texts = new Set(['script', 'style', 'textarea', 'title']);

/** Whether elements lie too deep in each other to be drawn. Takes one look at the text. */
export function isTooDeepHtml(html: string): boolean {
  const tag = /<(?:(!--)|(\/?)([a-z][^\s/>]*))/gi;
  let depth = 0;
  for (let found = tag.exec(html); found; found = tag.exec(html)) {
    const [, comment, end, written = ''] = found;
    const name = written.toLowerCase();
    if (comment || (texts.has(name) && !end)) {
      const close = html.indexOf(comment ? '-->' : '</', tag.lastIndex);
      if (close < 0) return false;
      tag.lastIndex = close;
    } else if (!closeThemselves.has(name)) {
      depth = Math.max(0, depth + (end ? -1 : 1));
      if (depth > MAX_DEPTH) return true;
    }
  }
  return false;
}
