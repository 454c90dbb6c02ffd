import { PiPluginSource } from '../../../contracts/skills/plugins.js';

const source = /^pi[ \t]+install[ \t]+(?:"([^"\r\n]+)"|'([^'\r\n]+)'|([^\s"']+))$/;

/** What a shell would take for more than a source. */
const forShells = /[;&|`$<>]/;

/** The package source in what a person has pasted: the source alone, or the command that manuals print. */
export function parsePiPluginInput(input: string): string {
  const text = input.trim();
  const isCommand = /^pi[ \t]+install([ \t]|$)/.test(text);
  const [, double, single, bare] = source.exec(text) ?? [];
  const named = double ?? single ?? bare ?? '';
  if (isCommand && (!named || forShells.test(named))) {
    throw new Error('Paste one package source or pi install <source>, without extra options or commands.');
  }
  const { data } = PiPluginSource.safeParse(isCommand ? named : text);
  if (data !== undefined) return data;
  throw new Error('Use npm:package@version, git:repository, an absolute local path, or pi install <source>.');
}
