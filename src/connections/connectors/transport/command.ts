import type { TransportDefinitionSchema } from '../../../contracts/connections/transport-definition.js';
import { ConnectorContractError } from '../../errors.js';
import { render } from '../data-contract/templates.js';
import type { ConnectorCall } from './connector-calls.js';

/** What a program may know of the user's environment: enough to start, and to find its own sign-in. */
const inherited = [
  ...['PATH', 'HOME', 'USERPROFILE', 'APPDATA', 'LOCALAPPDATA', 'SystemRoot', 'SYSTEMROOT'],
  ...['TEMP', 'TMP', 'TMPDIR', 'LANG'],
];

export function commandEnvironment({ auth }: TransportDefinitionSchema, secret: string | undefined) {
  const known = inherited.flatMap((name): [string, string][] => {
    const value = process.env[name];
    return value ? [[name, value]] : [];
  });
  const asked = { NO_COLOR: '1', PAGER: 'cat', GH_PROMPT_DISABLED: '1' };
  return { ...Object.fromEntries(known), ...asked, ...(auth.key && secret && { [auth.key]: secret }) };
}

/** Each template is one argument, whatever the values hold. None of them can turn an argument into an option. */
export const commandArguments = ({ operation: { argv = [] }, parameters }: ConnectorCall): string[] =>
  argv.map((template) => {
    const argument = render(template, { parameters });
    const isFreeForm = template.startsWith('{{');
    if (isFreeForm && argument.startsWith('-')) throw new ConnectorContractError(['input:leading-option']);
    return argument;
  });
