import type { GhResource } from '../../../contracts/connections/github.js';
import { isRecord } from '../../../contracts/json.js';
import { ConnectionReadError } from '../../errors.js';
import type { ReadValue } from '../../outside-adapters.js';
import { projectResource } from './project-resource.js';
import { ghAnswer, ghApi, type RunGh } from './run-gh.js';

const PAGE_ITEMS = 25;

type Item = Record<string, unknown>;

export interface ResourceRequest {
  readonly repository: string;
  readonly resource: GhResource;
  /** The number of an issue or pull request. */
  readonly number?: number | undefined;
  /** The page of a list; the first one if absent. */
  readonly page?: number | undefined;
}

/** Reads one resource of a repository, and keeps of it what agents need. */
export async function fetchResource(
  run: RunGh,
  request: ResourceRequest,
  signal?: AbortSignal,
): Promise<Pick<ReadValue, 'content' | 'source' | 'nextPageToken'>> {
  const { resource, page = 1 } = request;
  const path = pathOf(request);
  const answer = ghAnswer(await run(ghApi('GET', path), signal));
  const source = `https://api.github.com/${path}`;
  if (!isList(resource)) {
    if (!isRecord(answer) || !isAskedFor(request, answer)) throw new ConnectionReadError('invalid-response');
    return { content: JSON.stringify(projectResource(resource, answer)), source, nextPageToken: null };
  }
  if (!Array.isArray(answer) || answer.length > PAGE_ITEMS || !answer.every(isRecord)) {
    throw new ConnectionReadError('invalid-response');
  }
  return {
    content: JSON.stringify(answer.map((item) => projectResource(resource, item))),
    source,
    nextPageToken: answer.length === PAGE_ITEMS ? String(page + 1) : null,
  };
}

const isList = (resource: GhResource) => ['pulls', 'issues', 'commits'].includes(resource);

function pathOf({ repository, resource, number, page = 1 }: ResourceRequest): string {
  const isOne = resource === 'pull' || resource === 'issue';
  if (isOne !== (number !== undefined)) throw new ConnectionReadError('invalid-response');
  if (resource === 'repository') return `repos/${repository}`;
  if (isOne) return `repos/${repository}/${resource}s/${number}`;
  const state = resource === 'commits' ? '' : '&state=open';
  return `repos/${repository}/${resource}?per_page=${PAGE_ITEMS}&page=${page}${state}`;
}

/** GitHub answers for a repository that was renamed with the one that has its place now. */
const isAskedFor = ({ resource, repository }: ResourceRequest, { id, full_name: name }: Item): boolean =>
  resource !== 'repository' || (typeof id === 'number' && isSameRepository(name, repository));

export const isSameRepository = (left: unknown, right: string): boolean =>
  typeof left === 'string' && left.toLowerCase() === right.toLowerCase();
