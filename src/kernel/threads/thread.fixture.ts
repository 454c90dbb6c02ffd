import { readFileSync } from 'node:fs';
import { Refusal } from '../../contracts/operation.js';
import { Database } from '../database/database.js';
import { CodedError } from '../errors.js';
import { threadWork } from './thread-work.js';

const forever = () => {
  for (;;);
};

let calls = 0;

/** Good and bad work for the tests of threads. */
export const work = threadWork({
  join: (bytes: Uint8Array, text: string) => ({
    joined: Buffer.concat([bytes, Buffer.from(text)]),
    small: Buffer.from(text),
  }),
  forever,
  askForever: () => {
    const database = new Database(':memory:');
    const long = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT 2000000) SELECT count(*) FROM n';
    for (;;) database.get(long);
  },
  count: () => ++calls,
  variable: (name: string) => process.env[name],
  leave: () => process.exit(3),
  linger: () => {
    setInterval(() => {}, 1_000);
    return 'done';
  },
  fillHeap: () => {
    const lists: unknown[] = [];
    for (;;) lists.push(Array.from({ length: 1_000 }, () => ({})));
  },
  fillBuffers: () => {
    const buffers: Buffer[] = [];
    for (;;) buffers.push(Buffer.alloc(2 ** 20, 1));
  },
  refuse: () => {
    throw new Refusal('AGENT_INVALID', 'Not this one.', ['name']);
  },
  failCoded: () => {
    throw new CodedError('too-large', 'It is large.', ['file']);
  },
  readNothing: () => readFileSync('/dev/null/nowhere'),
  fail: async () => {
    throw new RangeError('Out of range.');
  },
});
