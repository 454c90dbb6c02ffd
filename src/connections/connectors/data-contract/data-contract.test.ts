import { expect, test } from 'vitest';
import type { TransportOperationSchema } from '../../../contracts/connections/transport-definition.js';
import { ConnectorContractError } from '../../errors.js';
import { csv } from './csv.js';
import { parseExactly, writeExactly } from './exact-json.js';
import { parameters } from './parameters.js';
import { response, writtenAnswer } from './response.js';
import { lookup, render, renderValue } from './templates.js';

type Response = TransportOperationSchema['response'];

const issuesOf = (work: () => unknown): unknown => {
  try {
    return work();
  } catch (error) {
    if (error instanceof ConnectorContractError) return error.fields;
    throw error;
  }
};

test('values are what the operation has declared, and nothing else', () => {
  const operation = {
    parameters: [
      { name: 'count', type: 'integer', required: true, description: '' },
      { name: 'order', type: 'string', required: false, description: '', choices: ['up', '1'] },
      { name: 'price', type: 'number', required: false, description: '' },
      { name: 'constructor', type: 'string', required: false, description: '' },
    ],
  } as unknown as TransportOperationSchema;
  const check = (values: Record<string, string | number | boolean>) => issuesOf(() => parameters(operation, values));
  expect(check({ count: 2, order: 'up' })).toEqual({ count: 2, order: 'up' });
  expect(check({ extra: true, count: 2.5 })).toEqual(['input.extra', 'input.count:integer']);
  expect(check({ order: 1 })).toEqual(['input.count:integer', 'input.order:string']);
  expect(check({ count: 2, price: 2 ** 53 })).toEqual(['input.price:number']);
});

test('placeholders take scalar values, each once and as it is', () => {
  const values = { parameters: { name: '{{count}}$&', count: 5, path: 'a/b ü\ud800' }, result: { items: [{ id: 7 }] } };
  expect(render('{{name}}-{{count}}-{{ no }}', values)).toBe('{{count}}$&-5-{{ no }}');
  expect(render('/{{path}}', values, { encode: true })).toBe('/a%2Fb%20%C3%BC%EF%BF%BD');
  expect([renderValue('{{count}}', values), renderValue('n={{count}}', values)]).toEqual([5, 'n=5']);
  expect(renderValue('{{result.items.0.id}}', values)).toBe(7);
  expect(issuesOf(() => render('{{toString}}', values))).toEqual(['template.toString']);
  expect(issuesOf(() => render('{{result.items}}', values))).toEqual(['template.result.items']);
  expect([lookup([1], 'length'), lookup({}, 'constructor.name'), lookup([1], '$')]).toEqual([
    undefined,
    undefined,
    [1],
  ]);
});

test.each<[string, unknown]>([
  ['a,b\r\n"1,""2""\n",3\r\n', [{ a: '1,"2"\n', b: '3' }]],
  [
    '__proto__,id\nx,1',
    [
      Object.fromEntries([
        ['__proto__', 'x'],
        ['id', '1'],
      ]),
    ],
  ],
  ['a,b', []],
  ['a\n\n', [{ a: '' }]],
  ['', ['response.csv:columns']],
  ['a,b\n1', ['response.csv:columns']],
  ['a,a\n1,2', ['response.csv:columns']],
  ['a\n"1', ['response.csv:unclosed-quote']],
])('a table: %j', (text, expected) => {
  expect(issuesOf(() => csv(text))).toEqual(expected);
});

const format = (format: Response['format'], fields: Record<string, Response['fields'][number]['type']> = {}) => ({
  format,
  fields: Object.entries(fields).map(([path, type]) => ({ path, type, required: !path.endsWith('note') })),
});
test.each<[Response, string, unknown]>([
  [format('text', { $: 'string' }), '{', '{'],
  [format('ndjson'), '{"a":1}\r\n \n{"a":2}\n', [{ a: 1 }, { a: 2 }]],
  [format('ndjson'), '{"a":1}\n{', ['response.ndjson:parse']],
  [format('json', { 'items.*.id': 'string' }), '{"items":[]}', { items: [] }],
  [format('json', { 'items.*.id': 'string' }), '{}', ['response.items.*.id:string']],
  [
    format('json', { 'items.*.id': 'string', $: 'array' }),
    '{"items":[{"id":1},{}]}',
    ['response.items.*.id:string', 'response.$:array'],
  ],
  [
    format('json', { '*.note': 'null', '*.id': 'integer' }),
    '[{"id":1},{"id":2,"note":null}]',
    [{ id: 1 }, { id: 2, note: null }],
  ],
  [format('json', { id: 'integer' }), '{"id":9007199254740993}', ['response.id:integer']],
])('an answer: %j %s', (declared, answer, expected) => {
  expect(issuesOf(() => response({ response: declared } as TransportOperationSchema, answer))).toEqual(expected);
});

test('numbers keep all their digits, wherever they go', () => {
  const answer =
    '{"sum":1234567890123456.789,"id":-9007199254740993,"far":1e400,"text":"0.12345678901234567891","short":0.1}';
  const result = parseExactly(answer);
  expect(writeExactly(result)).toBe(answer);
  expect(render('{{result.sum}} {{result.id}}', { parameters: {}, result })).toBe(
    '1234567890123456.789 -9007199254740993',
  );
  const declared = { response: format('json', { sum: 'number', short: 'number' }) } as TransportOperationSchema;
  expect(writtenAnswer(declared, response(declared, answer))).toBe(answer);
  expect(issuesOf(() => response({ response: format('json', { sum: 'object' }) } as typeof declared, answer))).toEqual([
    'response.sum:object',
  ]);
});
