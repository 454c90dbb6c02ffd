import type { GhResource } from '../../../contracts/connections/github.js';
import { lookup } from '../data-contract/templates.js';

type Item = Readonly<Record<string, unknown>>;

const repositoryMembers = [
  ...['id', 'full_name', 'html_url', 'description', 'private', 'default_branch', 'archived', 'visibility'],
];
const itemMembers = ['id', 'number', 'title', 'html_url', 'state', 'draft', 'created_at', 'updated_at'];

/** What of a GitHub answer is passed on. What the answer lacks is left out by JSON. */
export function projectResource(resource: GhResource, item: Item): Item {
  switch (resource) {
    case 'repository':
      return members(item, repositoryMembers);
    case 'commits':
      return {
        ...members(item, ['sha', 'html_url']),
        message: lookup(item, 'commit.message'),
        author: lookup(item, 'commit.author.name'),
        date: lookup(item, 'commit.author.date'),
      };
    case 'pull':
      return {
        ...summary(item, true),
        ...text(item),
        baseSha: lookup(item, 'base.sha'),
        headSha: lookup(item, 'head.sha'),
        ...members(item, ['merged', 'mergeable']),
      };
    case 'issue':
      return { ...summary(item, Boolean(item.pull_request)), ...text(item) };
    default:
      return summary(item, resource === 'pulls' || Boolean(item.pull_request));
  }
}

const members = (item: Item, names: readonly string[]): Item =>
  Object.fromEntries(names.filter((name) => Object.hasOwn(item, name)).map((name) => [name, item[name]]));

const summary = (item: Item, isPullRequest: boolean): Item => ({
  ...members(item, itemMembers),
  author: lookup(item, 'user.login'),
  isPullRequest,
});

const text = (item: Item): Item => ({
  ...members(item, ['body']),
  labels: Array.isArray(item.labels) ? item.labels.map((label) => lookup(label, 'name')) : undefined,
});
