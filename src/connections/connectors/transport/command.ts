import type { TransportDefinitionSchema } from '../../../contracts/connections/transport-definition.js';
import { ConnectorContractError } from '../../errors.js';
import { render } from '../data-contract/templates.js';
import type { ConnectorCall } from './connector-calls.js';

/** What a program may know of the user's environment: enough to start, and to find its own sign-in. */
const inherited = [
  ...['PATH', 'HOME', 'USERPROFILE', 'APPDATA', 'LOCALAPPDATA', 'SystemRoot', 'SYSTEMROOT'],
  ...['ComSpec', 'PATHEXT', 'TEMP', 'TMP', 'TMPDIR', 'LANG'],
];

/** These variables of the user's, as far as they are set, and those that every program may see. */
export const inheritedWith = (...more: readonly string[]): Record<string, string> =>
  Object.fromEntries(
    [...inherited, ...more].flatMap((name) => {
      const value = process.env[name];
      return value ? [[name, value]] : [];
    }),
  );

export const commandEnvironment = ({ auth }: TransportDefinitionSchema, secret: string | undefined) => ({
  ...inheritedWith(),
  NO_COLOR: '1',
  PAGER: 'cat',
  GH_PROMPT_DISABLED: '1',
  ...(auth.key && secret && { [auth.key]: secret }),
});

/** Each template is one argument, whatever the values hold. None of them can turn an argument into an option. */
export const commandArguments = ({ operation: { argv = [] }, parameters }: ConnectorCall): string[] =>
  argv.map((template) => {
    const argument = render(template, { parameters });
    const isFreeForm = template.startsWith('{{');
    if (isFreeForm && argument.startsWith('-')) throw new ConnectorContractError(['input:leading-option']);
    return argument;
  });
