import { hasRepeats } from '../identifiers.js';
import type { DefinitionRecord, TransportOperationSchema } from './transport-definition.js';

export interface DefinitionIssue {
  readonly message: string;
  readonly path: readonly (string | number)[];
}

/** Stands in a template for the value that its key names. */
export const placeholder = /\{\{([A-Za-z0-9_.-]+)\}\}/g;

/** The keys of the placeholders in a template, in their order. */
export const placeholders = (template: string): string[] =>
  [...template.matchAll(placeholder)].map(([, key = '']) => key);

const programOf = (executable: string): string => executable.split(/[\\/]/).at(-1) ?? '';

/** Runs whatever text it is given, so nothing that it is asked could be checked. */
export const isShell = (executable: string): boolean =>
  /^((ba|z|da|k|c|tc|fi)?sh|busybox|env|cmd|powershell|pwsh)(\.exe)?$/i.test(programOf(executable));

/** Whether it is left to the caller which program an interpreter runs. */
function runsAnything(executable: string, { argv = [] }: TransportOperationSchema): boolean {
  if (!/^(node|deno|bun|python|pypy|perl|ruby|php|lua|osascript)[\d.]*(\.exe)?$/i.test(programOf(executable)))
    return false;
  const isGiven = (template: string) => placeholders(template).length > 0;
  const [program = ''] = argv.filter((template) => isGiven(template) || !template.startsWith('-'));
  return isGiven(program);
}

/** Whether secrets may be sent there, and the address itself holds none. */
export function isSafeBaseUrl(address: string): boolean {
  const { protocol, hostname, username, password, search, hash } = new URL(address);
  const isLocal = ['localhost', '127.0.0.1', '[::1]'].includes(hostname);
  return (protocol === 'https:' || (protocol === 'http:' && isLocal)) && !(username || password || search || hash);
}

/** Everything that is wrong with a definition beyond the form of its fields. */
export function definitionIssues(definition: DefinitionRecord): DefinitionIssue[] {
  const issues: DefinitionIssue[] = [];
  const refuse = (when: unknown, message: string, ...path: (string | number)[]) => {
    if (when) issues.push({ message, path });
  };
  const { transport, executable, baseUrl, auth, operations } = definition;
  const isCli = transport === 'cli';
  const isForCli = ['none', 'external', 'env'].includes(auth.kind);

  if (isCli) {
    refuse(!executable || baseUrl || !isForCli, 'CLI requires an executable and CLI authentication', 'executable');
    const isOpen = executable && (isShell(executable) || operations.some((item) => runsAnything(executable, item)));
    refuse(isOpen, 'Use a CLI executable, not a command shell', 'executable');
  } else {
    const misplaced = 'Auth command belongs to CLI authentication; API uses its declared authentication method';
    refuse(auth.command, misplaced, 'auth', 'command');
    const isForApi = auth.kind === 'none' || !isForCli;
    refuse(!baseUrl || executable || !isForApi, 'API requires a base URL and API authentication', 'baseUrl');
    const unsafe = baseUrl && !isSafeBaseUrl(baseUrl);
    refuse(unsafe, 'Use HTTPS, or local HTTP, without URL credentials/query/fragment', 'baseUrl');
  }
  const steersPrograms = /^(PATH|HOME|USERPROFILE|LD_PRELOAD|NODE_OPTIONS|DYLD_.*)$/i;
  refuse(
    auth.kind === 'env' && steersPrograms.test(auth.key ?? ''),
    'Authentication must not override executable/runtime configuration',
    'auth',
    'key',
  );
  const needsKey = auth.kind === 'api-key' || auth.kind === 'env';
  refuse(needsKey && !auth.key, 'Authentication key/header name is required', 'auth', 'key');
  const lacksProbe = auth.kind !== 'none' && !(auth.probe && auth.identityPath);
  refuse(lacksProbe, 'Authenticated definitions require a read-only identity probe', 'auth', 'probe');
  refuse(hasRepeats(operations.map(({ id }) => id)), 'Duplicate operation ID', 'operations');

  for (const [index, operation] of operations.entries()) {
    for (const message of operationIssues(operation, definition)) refuse(true, message, 'operations', index);
  }
  const probe = operations.find(({ id }) => id === auth.probe);
  const isProbe = probe?.access === 'read' && !probe.parameters.some(({ required }) => required);
  refuse(auth.probe && !isProbe, 'Identity probe must be a read without required task parameters', 'auth', 'probe');
  return issues;
}

function operationIssues(operation: TransportOperationSchema, { transport, operations }: DefinitionRecord): string[] {
  const { id, access, parameters, argv, method, path, query, body, verify } = operation;
  const sent = [...(argv ?? []), path ?? '', ...Object.values(query ?? {}), ...Object.values(body ?? {})];
  const issues = sent.flatMap(placeholders).flatMap((key) => undeclaredParameter(operation, key));
  const add = (when: unknown, message: string) => {
    if (when) issues.push(message);
  };

  const check = operations.find((candidate) => candidate.id === verify?.operation && candidate.access === 'read');
  if (verify) {
    const templates = [...Object.values(verify.parameters), ...Object.values(verify.equals)];
    issues.push(...templates.flatMap(placeholders).flatMap((key) => unprovable(operation, key)));
    const given = Object.keys(verify.parameters);
    const fits =
      !check ||
      (check.parameters.every(({ name, required }) => !required || given.includes(name)) &&
        given.every((name) => check.parameters.some((parameter) => parameter.name === name)));
    add(!fits, `${id}: verification parameters must match the read operation`);
  }
  add(hasRepeats(parameters.map(({ name }) => name)), 'Duplicate parameter');
  const hasPath = path !== undefined;
  const fitsTransport =
    transport === 'cli' ? argv && !(method || hasPath || query || body) : method && hasPath && !argv;
  add(!fitsTransport, 'Operation must match transport');
  const isRelative = !hasPath || /^\/(?!\/)(?!.*\.\.)/s.test(path);
  add(!isRelative, 'Use a relative API path without traversal');
  const isPlainRead = access !== 'read' || ((method ?? 'GET') === 'GET' && !body);
  add(!isPlainRead, 'Read APIs use GET without a body');
  add(access === 'write' && !verify, 'Writes require a read-back verification operation and expected values');
  const proves = !verify || (check && Object.keys(verify.equals).length > 0);
  add(!proves, 'Verification must reference a declared read operation with postconditions');
  return issues;
}

const undeclaredParameter = ({ id, parameters }: TransportOperationSchema, key: string): string[] =>
  parameters.some(({ name, required }) => name === key && required)
    ? []
    : [`${id}: template parameter must be declared and required: ${key}`];

/** A read-back may also use what the write has answered. */
function unprovable(operation: TransportOperationSchema, key: string): string[] {
  if (!key.startsWith('result.')) return undeclaredParameter(operation, key);
  const path = key.slice('result.'.length);
  const scalars = ['string', 'number', 'integer', 'boolean'];
  const isDeclared = operation.response.fields.some(
    (field) => field.path === path && field.required && scalars.includes(field.type),
  );
  return isDeclared
    ? []
    : [`${operation.id}: verification result field must be declared as a required scalar: ${path}`];
}
