const GROUPS = 'available|core|additional|other|management|general|targeted';
const commandsHeading = new RegExp(`^(?:(?:${GROUPS})\\s+)?(?:sub)?commands\\s*:?$`, 'i');

/** The subcommands that a program lists in its help, in their order. */
export function helpCommands(help: string): string[] {
  const commands = new Set<string>();
  let isListing = false;
  for (const line of help.split(/\r?\n/)) {
    if (/^\S/.test(line)) isListing = commandsHeading.test(line.trim());
    const [, command] = /^\s{2,}([A-Za-z][\w-]{0,39})(?::\s|\s{2,}|$)/.exec(line) ?? [];
    if (isListing && command !== undefined && command !== 'help') commands.add(command);
  }
  return [...commands];
}
