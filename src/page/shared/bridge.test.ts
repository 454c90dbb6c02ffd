import { expect, test } from 'vitest';
import { type ErrorCode, failure } from '../../contracts/failure.js';
import { reasonAlone } from './bridge.js';

test.each<[ErrorCode, detail: string | undefined, shown: RegExp]>([
  ['AGENT_INVALID', 'A group with this name already exists.', /^A group with this name already exists\.$/],
  ['EXECUTION_FAILED', 'The credit is used up', /^The credit is used up\.$/],
  ['AGENT_INVALID', undefined, /^Agent path or configuration is invalid\.$/],
  ['PROVIDER_CREDENTIAL_REJECTED', '401 invalid x-api-key', /Open Configuration.* 401 invalid x-api-key$/],
])('of %s with the reason "%s", people read what helps them', (code, detail, shown) => {
  expect(reasonAlone(failure(code, 'agents.list', [], detail).error).message).toMatch(shown);
});
