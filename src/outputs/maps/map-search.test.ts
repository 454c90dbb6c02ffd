import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FetchedResponse } from '../../kernel/fetch.js';
import { MapSearch } from './map-search.js';

const point = (coordinates: unknown[], properties: object = {}) => ({
  geometry: { type: 'Point', coordinates },
  properties,
});
const answer = (features: unknown, status = 200): FetchedResponse => ({
  status,
  headers: new Headers(),
  body: Buffer.from(typeof features === 'string' ? features : JSON.stringify({ features })),
});

/** What was asked for, and when. */
let sent: { query: string | null; at: number }[];
let next: () => FetchedResponse;
const open = (endpoint = 'https://places.invalid/api/?lang=en') =>
  new MapSearch(endpoint, async (url) => {
    const { searchParams } = new URL(url);
    expect([searchParams.get('lang'), searchParams.get('limit')]).toEqual(['en', '5']);
    sent.push({ query: searchParams.get('q'), at: Date.now() });
    return next();
  });

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'performance', 'setTimeout'] });
  sent = [];
  next = () => answer([]);
});
afterEach(() => vi.useRealTimers());

/** Settles searches while the clock runs. */
async function outcomes(searches: Promise<{ query: string }>[]): Promise<string[]> {
  const settled = Promise.allSettled(searches);
  await vi.runAllTimersAsync();
  return (await settled).map((end) => (end.status === 'fulfilled' ? end.value.query : String(end.reason.message)));
}

test('equal searches share one request, others wait their turn, and the ninth is refused', async () => {
  const maps = open();
  const asked = ['Taipei', ...Array.from({ length: 8 }, (_, index) => `place ${index}`), 'TAIPEI'];
  const ends = await outcomes(asked.map((query) => maps.search({ query })));
  const busy = 'Address search is busy. Please retry shortly.';
  expect(ends).toEqual([...asked.slice(0, 8), busy, 'Taipei']);
  expect(sent.map(({ query }) => query)).toEqual(asked.slice(0, 8));
  for (const [index, { at }] of sent.slice(1).entries())
    expect(at - (sent[index]?.at ?? 0)).toBeGreaterThanOrEqual(1_100);
});

test('an answer is kept for a day, a failure is not kept, and 100 answers are the most', async () => {
  const maps = open();
  const ask = (query: string) => outcomes([maps.search({ query })]);
  next = () => answer([], 429);
  expect(await ask('Taipei')).toEqual(['Address search is rate limited. Try again later.']);
  next = () => answer([]);
  await ask('Taipei');
  expect(await ask('taipei')).toEqual(['Taipei']);
  expect(sent).toHaveLength(2);
  vi.advanceTimersByTime(86_400_000);
  await ask('Taipei');
  expect(sent).toHaveLength(3);
  for (let place = 0; place < 100; place++) await ask(`place ${place}`);
  await ask('Taipei');
  await ask('place 99');
  expect(sent).toHaveLength(104);
});

test.each([
  [
    'https://places.invalid/?lang=en',
    () => answer([], 500),
    'Address search unavailable. Check your connection and retry.',
  ],
  [
    'https://places.invalid/?lang=en',
    () => answer(`"${'x'.repeat(100_000)}"`),
    'Address search response was too large.',
  ],
  ['https://places.invalid/?lang=en', () => answer('<html>'), 'not valid JSON'],
  ['https://places.invalid/?lang=en', () => answer(Array(101).fill({})), 'Too big'],
  ['http://places.invalid/', () => answer([]), 'Configure an HTTPS Photon endpoint.'],
  ['http://127.0.0.1:9/?lang=en', () => answer([]), 'Taipei'],
])('%s: %#', async (endpoint, response, end) => {
  next = response;
  expect(await outcomes([open(endpoint).search({ query: 'Taipei' })])).toEqual([expect.stringContaining(end)]);
});

test('the best five points of an answer become locations', async () => {
  const rest = Array.from({ length: 5 }, (_, index) => point([0, index], { osm_type: 'N', osm_id: index }));
  next = () =>
    answer([
      point([121.5, 25], { name: 'Taipei', city: 'Taipei', country: 'Taiwan', osm_type: 'R', osm_id: 1, extent: [1] }),
      point([121.5, 26], { name: 'again', osm_type: 'R', osm_id: 1 }),
      { geometry: { type: 'LineString', coordinates: [[1, 1]] }, properties: {} },
      point([2, 3], { name: 7, housenumber: '5', street: 'Long Road', city: 'York' }),
      point([0, 86]),
      point([4, 5]),
      ...rest,
    ]);
  const search = open().search({ query: 'Taipei' });
  await vi.runAllTimersAsync();
  const { locations, attribution } = await search;
  expect(attribution).toBe('© OpenStreetMap contributors');
  expect(locations.slice(0, 3)).toEqual([
    { id: 'osm-R-1', label: 'Taipei', description: 'Taipei, Taiwan', latitude: 25, longitude: 121.5 },
    { id: 'osm-place-3', label: 'Long Road', description: '5 Long Road, York', latitude: 3, longitude: 2 },
    { id: 'osm-place-5', label: 'Taipei', description: '', latitude: 5, longitude: 4 },
  ]);
  expect(locations.map(({ id }) => id).slice(3)).toEqual(['osm-N-0', 'osm-N-1']);
});
