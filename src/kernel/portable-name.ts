import { cutText } from './text.js';

/** Windows keeps these for its devices, whatever follows their first dot. */
const device = /^(con|prn|aux|nul|com\d|lpt\d|conin\$|conout\$) *(\.|$)/i;
const sign = /[<>:"|?*\\\p{Cc}]|[. ]$/u;

/**
 * What is wrong with names for new files, on every system: folders travel, and on Windows such files can be neither opened
 * nor deleted. Those that are there already stay as they are.
 */
export function unportable(names: readonly string[]): string | undefined {
  const name = names.find((name) => device.test(name) || sign.test(name));
  if (name === undefined) return undefined;
  const [found] = sign.exec(name) ?? [];
  const advice = found ? `Leave out ${JSON.stringify(found)}.` : 'Use another one.';
  const shown = cutText(name, { units: 60 });
  return `Windows knows no name such as "${shown}", and these files may be opened there one day. ${advice}`;
}
