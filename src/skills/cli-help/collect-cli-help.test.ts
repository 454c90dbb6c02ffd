import { chmod, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { testFolder } from '../folder.fixture.js';
import { collectCliHelp } from './collect-cli-help.js';

/** A program that notes each call and runs `script`, in which `$words` is the command that it was asked about. */
async function program(script: string): Promise<string> {
  const path = join(await testFolder(), 'tool');
  const words = 'words=""; for word in "$@"; do [ "$word" = --help ] || words="$words $word"; done; depth=$#';
  await writeFile(path, `#!/bin/sh\n${words}\n${script}\n`);
  await chmod(path, 0o755);
  return path;
}

const read = async (script: string) => {
  const documents = await collectCliHelp(await program(script));
  const gaps = documents.filter(({ id }) => id.startsWith('cli-help-gaps-')).map(({ content }) => content);
  return { documents, gaps: gaps.join('').split('\n').filter(Boolean) };
};

const partsOf = (documents: readonly { content: string }[]) =>
  documents.filter(({ content }) => content.includes('\nHelp invocation: '));

const list = (commands: string) =>
  `printf 'Commands:\\n'; for name in ${commands}; do printf '  %s   Does it.\\n' $name; done`;

describe.skipIf(process.platform === 'win32')('collecting the help of a program', () => {
  test('reads each command, from either stream and without colours', async () => {
    const { documents, gaps } = await read(`case "$words" in
      "") printf '\\033[1mThe tool.\\033[0m\\n'; ${list('build broken')};;
      " build") echo "Builds in $HOME$NODE_ENV$NO_COLOR." >&2;;
      *) echo "no help"; exit 1;;
    esac`);
    expect(documents.map(({ title }) => title)).toEqual([
      'CLI reference — section map',
      'Root commands and global options (1/1)',
      'build (1/1)',
      'root section ',
      'build section ',
      'Help coverage gaps 1',
    ]);
    expect(documents[1]?.id).toBe('cli-help-4f53cda18c2baa0c-1');
    expect(documents[1]?.content).toBe(`# Root commands and global options

Help invocation: ["--help"]

Part 1/1. Read cli-help-4f53cda18c2baa0c-1 first; return to cli-help-index for the command map.

The tool.
Commands:
  build   Does it.
  broken   Does it.`);
    expect(documents[2]?.content).toContain(`Builds in ${process.env.HOME}1.`);
    expect(gaps).toEqual(['broken: help unavailable (failed, empty, oversized or timed out).']);
  });

  test('takes help that ends with an error, and names commands that have none of their own', async () => {
    const { documents, gaps } = await read(`case "$words" in
      " lost") echo "no help"; exit 1;;
      *) printf 'Usage: tool <command>\\n'; ${list('start stop lost')}; exit 1;;
    esac`);
    expect(partsOf(documents)).toHaveLength(1);
    expect(gaps).toEqual([
      'lost: help unavailable (failed, empty, oversized or timed out).',
      'Without help of their own: start, stop.',
    ]);
    expect((await read("echo 'Usage: tool <command>. See the manual.'")).gaps).toEqual([
      'root: it takes commands, but its help lists them in an unknown form.',
    ]);
  });

  test('stops after a hundred calls and names what it has not read', async () => {
    const { documents, gaps } = await read(`[ "$words" ] && echo Fine. && exit; ${list('$(seq -f c%.0f 200)')}`);
    expect(partsOf(documents)).toHaveLength(101); // the first page has two
    const named = Array.from({ length: 50 }, (_, index) => `c${index + 100}`).join(', ');
    expect(gaps).toEqual([`Not collected within the 100-call / 60-second / 120 KB budget: ${named} and 51 more.`]);
  });

  test('cuts long pages, but finds the commands at their end; the last level has none', async () => {
    const { gaps } = await read(
      `[ $depth = 1 ] && head -c 20000 /dev/zero | tr '\\0' x; echo "$words"; ${list('deeper')}`,
    );
    expect(gaps).toEqual([
      'root: help text truncated; import full documentation for remaining details.',
      'deeper deeper deeper deeper deeper deeper: nested commands omitted at depth limit.',
    ]);
  });

  test('keeps no more parts than a skill has room for', async () => {
    const { documents, gaps } = await read(`case "$words" in
      "") ${list('$(seq -f c%.0f 99)')};;
      " c"[1-5]|" c"[1-5][0-9]) printf '%01801d' 0;;
      *) echo Short.;;
    esac`);
    expect(partsOf(documents)).toHaveLength(150);
    expect(gaps.slice(0, 2)).toEqual([
      'Detail document limit reached (150 parts).',
      expect.stringContaining('120 KB budget: c95, c96, c97, c98, c99.'),
    ]);
  });

  test.each(['exit 1', 'exit 0', 'yes'])('refuses a program whose own help cannot be read: %s', async (script) => {
    await expect(read(script)).rejects.toThrow('Could not read CLI help within 15 seconds.');
  });
});
