/** A comment, a script, a style or any tag begins. "< 200K tokens" begins nothing. */
const beginning = /<(?:!--|script\b|style\b|[a-z/!?])/gi;
/** Where comments, scripts and styles end, which hold more than the tag itself. */
const endings: Readonly<Record<string, RegExp>> = {
  '<!--': /-->/g,
  '<script': /<\/script\s*>/gi,
  '<style': /<\/style\s*>/gi,
};
const tagEnding = />/g;

/** The words of a web page in one line. It takes one way through the page, however broken that is. */
export function pageText(html: string): string {
  const pieces: string[] = [];
  let at = 0;
  const next = () => {
    beginning.lastIndex = at;
    return beginning.exec(html);
  };
  for (let found = next(); found; found = next()) {
    pieces.push(html.slice(at, found.index));
    const ending = endings[found[0].toLowerCase()] ?? tagEnding;
    ending.lastIndex = found.index;
    at = ending.test(html) ? ending.lastIndex : html.length;
  }
  return [...pieces, html.slice(at)].join(' ').replace(/\s+/g, ' ').trim();
}
