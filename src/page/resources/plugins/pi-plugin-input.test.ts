import { expect, test } from 'vitest';
import { parsePiPluginInput } from './pi-plugin-input.js';

test.each([
  [' npm:pi-tools@1.2.0\n', 'npm:pi-tools@1.2.0'],
  ['pi install npm:pi-tools', 'npm:pi-tools'],
  ["pi \t install  '/opt/my tools'", '/opt/my tools'],
  ['pi install "C:\\tools"', 'C:\\tools'],
  ['C:/tools', 'C:/tools'],
  ['git:host/a;b', 'git:host/a;b'], // nobody hands it to a shell
])('%j is the source %j', (text, source) => expect(parsePiPluginInput(text)).toBe(source));

const refusals = {
  command: /^Paste one package source/,
  source: /^Use npm:package@version/,
};
test.each<[string, keyof typeof refusals]>([
  ['pi install', 'command'],
  ['pi install --global npm:a', 'command'],
  ['pi install npm:a npm:b', 'command'],
  ['pi install npm:a; rm -r /', 'command'],
  ['pi install "git:host/a;b"', 'command'],
  ['pi install ./tools', 'source'],
  ['pi installer npm:a', 'source'],
  ['PI INSTALL npm:a', 'source'],
  ['./tools', 'source'],
  ['', 'source'],
  [`npm:${'a'.repeat(397)}`, 'source'],
])('%j is refused', (text, reason) => expect(() => parsePiPluginInput(text)).toThrow(refusals[reason]));
