import type { ChangeSchema } from '../../../contracts/connections/changes.js';
import { GhChangeParametersSchema, type GhResource } from '../../../contracts/connections/github.js';
import { ConnectionError, ConnectionReadError } from '../../errors.js';
import type { ChangeAdapter, ChangeDeclaration, Proposal, Receipt } from '../changes.js';
import { lookup } from '../data-contract/templates.js';
import type { CreatedConnectorReads } from './created-connector-reads.js';
import { isSameRepository } from './fetch-resource.js';
import { GITHUB, ghAnswer, ghApi } from './run-gh.js';

type Parameters = GhChangeParametersSchema;

interface Write {
  readonly method: 'POST' | 'PATCH';
  readonly path: (number: number | undefined) => string;
  readonly required: readonly (keyof Parameters)[];
  readonly optional?: readonly (keyof Parameters)[];
}

/** What each change of a repository takes, and where it goes. */
const writes: Readonly<Partial<Record<GhResource, Write>>> = {
  'create-issue': { method: 'POST', path: () => 'issues', required: ['title'], optional: ['body'] },
  'create-pull': { method: 'POST', path: () => 'pulls', required: ['title', 'head', 'base'], optional: ['body'] },
  'update-issue': {
    method: 'PATCH',
    path: (number) => `issues/${number}`,
    required: ['number'],
    optional: ['title', 'body', 'state'],
  },
  'update-pull': {
    method: 'PATCH',
    path: (number) => `pulls/${number}`,
    required: ['number'],
    optional: ['title', 'body', 'state'],
  },
  comment: { method: 'POST', path: (number) => `issues/${number}/comments`, required: ['number', 'body'] },
};

interface GhRequest {
  readonly method: Write['method'];
  readonly path: string;
  readonly args: readonly string[];
  readonly parameters: Parameters;
  readonly resource: GhResource;
}

/** Makes changes at GitHub, and looks at what has become of them. */
export class GhConnectorChanges implements ChangeAdapter {
  constructor(private readonly reads: Pick<CreatedConnectorReads, 'described' | 'verify' | 'run'>) {}

  inspect(proposal: Proposal): ChangeDeclaration {
    this.request(proposal);
    return { definitionHash: this.reads.described(proposal.connectionId).hash, capabilityId: 'connector.write' };
  }

  verifyIdentity({ connectionId, connectionRevision }: ChangeSchema, signal?: AbortSignal): Promise<void> {
    return this.reads.verify(connectionId, connectionRevision, signal);
  }

  async execute(change: ChangeSchema, authorize: () => void, signal?: AbortSignal): Promise<Receipt> {
    const { args, parameters, ...request } = this.request(change);
    const answer = ghAnswer(await this.reads.run(args, signal));
    await this.verifyIdentity(change, signal);
    authorize();

    const url = lookup(answer, 'html_url');
    // GitHub writes the name as its owner does, however it was asked for.
    const place = `https://${GITHUB}/${parameters.repository}/`.toLowerCase();
    if (typeof url !== 'string' || !url.toLowerCase().startsWith(place))
      throw new ConnectionReadError('invalid-response');
    const made = ghAnswer(await this.reads.run(ghApi('GET', placeOf(request, answer)), signal));
    const isThere = ([path, value]: [string, string]) => (lookup(made, path) ?? '') === value; // of an empty text it gives none
    const isDone = Object.entries(expected(parameters)).every(isThere);
    if (!isDone) throw new ConnectionReadError('invalid-response');
    await this.verifyIdentity(change, signal);
    authorize();
    const number = lookup(answer, 'number');
    return { url, ...(typeof number === 'number' && { number }) };
  }

  /** What the command is told. Refuses whatever the connector has not declared. */
  request({ connectionId, operation: id, parameters: given }: Proposal): GhRequest {
    const { active, definition } = this.reads.described(connectionId);
    const resource = definition.operations.find((operation) => operation.id === id)?.resource;
    const write = resource && writes[resource];
    if (!active || !write) throw new ConnectionError('invalid-configuration');

    const parameters = GhChangeParametersSchema.parse(given);
    const { repository, number, ...members } = parameters;
    const { method, required, optional = [] } = write;
    const names = Object.keys(parameters) as (keyof Parameters)[];
    const isAllowed = (name: keyof Parameters) => ['repository', ...required, ...optional].includes(name);
    const isSound =
      names.every(isAllowed) &&
      required.every((name) => names.includes(name)) &&
      Object.keys(members).length > 0 &&
      (definition.repository === undefined || isSameRepository(repository, definition.repository));
    if (!isSound) throw new ConnectionError('invalid-configuration');

    const path = `repos/${repository}/${write.path(number)}`;
    const fields = Object.entries(members).flatMap(([name, value]) => ['--raw-field', `${name}=${value}`]);
    return { method, path, args: [...ghApi(method, path), ...fields], parameters, resource };
  }
}

/** Where the thing can be read that a request has made or changed. */
function placeOf({ method, path, resource }: Pick<GhRequest, 'method' | 'path' | 'resource'>, answer: unknown): string {
  if (method === 'PATCH') return path;
  const isComment = resource === 'comment';
  const id = lookup(answer, isComment ? 'id' : 'number');
  if (!Number.isSafeInteger(id) || Number(id) < 1) throw new ConnectionReadError('invalid-response');
  return `${isComment ? path.replace(/\d+\/comments$/, 'comments') : path}/${id}`;
}

/** What must stand there now, by its path. A branch of another owner is called "owner:branch" in a request alone. */
const expected = ({ title, body, state, head, base }: Parameters): Record<string, string> => ({
  ...(title !== undefined && { title }),
  ...(body !== undefined && { body }),
  ...(state !== undefined && { state }),
  ...(head !== undefined && { 'head.ref': head.replace(/^.*:/s, '') }),
  ...(base !== undefined && { 'base.ref': base }),
});
