import { expect, test } from 'vitest';
import { helpCommands } from './help-commands.js';

test('finds what stands below a heading of commands, and nothing else', () => {
  const help = `A tool.

  early    Not a command.
CORE COMMANDS
  build    Builds.
  help     Not a command either.

  test: Tests.
  repo a sentence
  ${'x'.repeat(41)}    Too long.
  bare
Flags:
  --all
  quiet    A flag.
Subcommands
\tnested\t\tOne blank is not enough.
    deep   Found.
Available commands for you:
  last     Not one.
`;
  expect(helpCommands(help)).toEqual(['build', 'test', 'bare', 'deep']);
  expect(helpCommands(help.replaceAll('\n', '\r\n'))).toEqual(['build', 'test', 'bare', 'deep']);
});
