import { PROJECT_ADDRESS } from '../../contracts/application.js';
import type { MapSearchInput, MapSearchResult } from '../../contracts/outputs/maps.js';
import { type FetchedResponse, fetchWhole } from '../../kernel/fetch.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import { locationsOf } from './photon.js';

const PUBLIC_ENDPOINT = 'https://photon.komoot.io/api/';
const headers = { 'User-Agent': `ruravo/0.1 (+${PROJECT_ADDRESS})`, Accept: 'application/json' };

/** The service is a gift to the public: it is asked seldom, and nothing twice. */
const PAUSE_MS = 1_100;
const KEPT_MS = 86_400_000;
const MAX_KEPT = 100;
const MAX_PENDING = 8;
const TIMEOUT_MS = 15_000;
const MAX_ANSWER_CHARS = 100_000;

/** Looks up public addresses and place names. */
export class MapSearch {
  readonly #kept = new Map<string, { at: number; result: MapSearchResult }>();
  readonly #pending = new Map<string, Promise<MapSearchResult>>();
  readonly #queue = new SerialQueue();
  #lastAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly endpoint = process.env.RURAVO_PHOTON_URL || PUBLIC_ENDPOINT,
    private readonly fetch: typeof fetchWhole = fetchWhole,
  ) {}

  async search({ query }: MapSearchInput): Promise<MapSearchResult> {
    const key = query.toLocaleLowerCase();
    const kept = this.#kept.get(key);
    if (kept && performance.now() - kept.at < KEPT_MS) return kept.result;
    const pending = this.#pending.get(key);
    if (pending) return pending;
    if (this.#pending.size >= MAX_PENDING) throw new Error('Address search is busy. Please retry shortly.');

    const search = this.#queue
      .run(async () => this.#keep(key, await this.#ask(query)))
      .finally(() => this.#pending.delete(key));
    this.#pending.set(key, search);
    return search;
  }

  #keep(key: string, result: MapSearchResult): MapSearchResult {
    const [oldest] = this.#kept.keys();
    if (oldest !== undefined && this.#kept.size >= MAX_KEPT) this.#kept.delete(oldest);
    this.#kept.set(key, { at: performance.now(), result });
    return result;
  }

  async #ask(query: string): Promise<MapSearchResult> {
    const pauseMs = Math.max(0, this.#lastAt + PAUSE_MS - performance.now());
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
    const address = new URL(this.endpoint);
    const isLocal = address.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(address.hostname);
    if (address.protocol !== 'https:' && !isLocal) throw new Error('Configure an HTTPS Photon endpoint.');
    address.searchParams.set('q', query);
    address.searchParams.set('limit', '5');
    this.#lastAt = performance.now();
    const answer = await this.fetch(address, { headers, timeoutMs: TIMEOUT_MS, maxBytes: 3 * MAX_ANSWER_CHARS });
    return {
      query,
      provider: 'Photon / OpenStreetMap',
      attribution: '© OpenStreetMap contributors',
      locations: locationsOf(JSON.parse(textOf(answer)), query),
    };
  }
}

function textOf({ status, body }: FetchedResponse): string {
  if (status === 429) throw new Error('Address search is rate limited. Try again later.');
  if (status < 200 || status > 299) throw new Error('Address search unavailable. Check your connection and retry.');
  const text = body.toString('utf8');
  if (text.length > MAX_ANSWER_CHARS) throw new Error('Address search response was too large.');
  return text;
}
