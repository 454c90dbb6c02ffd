const NAME = '[A-Za-z][\\w-]{0,39}';
const name = new RegExp(`^${NAME}$`);
/** "Main commands:" or "Basic Commands (Beginner):", but no sentence about them, and none whose help is that of another. */
const heading = /^(?:[\w/&-]+ ){0,4}(?:sub)?commands(?: \((?!see the )[^)]*\))?\s*:?$/i;
/** Groups follow that have headings of their own: "These are common commands used in various situations:". */
const announcement = /\bcommands\b.*:$/i;
const otherList = /\b(?:options|flags|arguments|examples?|environment|variables|files|usage)\b/i;
/** After the name stand others for the same, or what it takes, such as "<file>" and "UNIT...", and what it does. */
const entry = new RegExp(`^(${NAME})(?:, [\\w-]+)*(?:$|:\\s|\\s{2,}|\\s-\\s|\\s(?=[[<{]|[A-Z]{2}))`);

/** The subcommands that a program lists in its help, in their order. */
export function helpCommands(help: string): string[] {
  const commands = new Set<string>();
  let isListing = false;
  let isAnnounced = false;
  let isInRow = false;
  /** Where the names stand. Descriptions of several lines go on further right. */
  let column = Number.POSITIVE_INFINITY;
  for (const line of help.split(/\r?\n/)) {
    const text = line.trim();
    const indent = line.length - line.trimStart().length;
    const row = isListing ? text.split(indent === 0 ? /\s{2,}/ : /,\s*/).filter(Boolean) : [];
    isInRow = row.length > (isInRow ? 0 : 1) && row.every((word) => name.test(word));
    if (isInRow) {
      for (const command of row) commands.add(command);
    } else if (indent === 0 && text) {
      isAnnounced = !otherList.test(text) && (isAnnounced || announcement.test(text));
      isListing = heading.test(text) || (isAnnounced && !announcement.test(text));
      column = Number.POSITIVE_INFINITY;
    } else if (isListing && indent > 1 && indent <= column) {
      const [, command] = entry.exec(text) ?? [];
      if (command === undefined) continue;
      commands.add(command);
      column = indent;
    }
  }
  commands.delete('help');
  return [...commands];
}
