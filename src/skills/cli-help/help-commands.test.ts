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

test.each([
  [
    'groups below sentences',
    `These are common Git commands used in various situations:

start a working area (see also: git help tutorial)
   clone     Clone a repository into a new directory

grow, mark and tweak your common history
   branch    List, create, or delete branches

Options:
   quiet     No command`,
    ['clone', 'branch'],
  ],
  [
    'headings of many kinds',
    `Main commands:
  init          Prepare your working directory

All other commands:
  force-unlock  Release a stuck lock

Basic Commands (Beginner):
  expose          Take a service and expose it
Global options (use these before the subcommand, if any):
  nothing       No command`,
    ['init', 'force-unlock', 'expose'],
  ],
  [
    'columns',
    `help:

Standard commands
asn1parse         ca                ciphers
x509

Message Digest commands (see the \`dgst' command for more details)
md5               sha1`,
    ['asn1parse', 'ca', 'ciphers', 'x509'],
  ],
  [
    'what they take, and descriptions of several lines',
    `Unit Commands:
  list-sockets [PATTERN...]           List socket units,
                                      ordered
  start UNIT...                       Start one or more units
  set-property UNIT PROPERTY=VALUE... Sets one or more properties`,
    ['list-sockets', 'start', 'set-property'],
  ],
  ['dashes', 'Most used commands:\n  update - Retrieve new lists\n  build-dep - Configure', ['update', 'build-dep']],
  [
    'lines of names',
    'All commands:\n\n    access, adduser, audit,\n    ci, completion,\n    whoami',
    [...['access', 'adduser', 'audit'], ...['ci', 'completion', 'whoami']],
  ],
  ['short names', 'Commands:\n    build, b    Compile the package\n    check, c    Analyze', ['build', 'check']],
])('finds commands in %s', (_, help, commands) => {
  expect(helpCommands(help)).toEqual(commands);
});
