import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { onTestFinished, vi } from 'vitest';
import type { UsageSchema } from '../../contracts/executions/analysis.js';

export const usage = (changes: Partial<UsageSchema> = {}): UsageSchema => ({
  input: 1_000_000,
  output: 500_000,
  cacheRead: 0,
  cacheWrite: 0,
  totalTokens: 1_500_000,
  estimatedUSD: null,
  ...changes,
});

export const PRICE_PAGE = '<style>p { }</style><p>lab <b>$3</b> /\n $15</p><script>"$1"</script>';
/** What a model finds on that page. */
export const found = {
  verified: true,
  model: 'lab',
  rates: { input: 3, output: 15, cacheRead: null, cacheWrite: null },
  quote: 'lab $3 / $15',
  explanation: 'List prices.',
};

export interface PageAnswer {
  readonly status?: number;
  readonly headers?: Record<string, string>;
  readonly body?: string;
}

/** Serves the price pages of all providers on this machine until the test ends. */
export async function publishPrices({ status = 200, headers, body }: PageAnswer): Promise<void> {
  const server = createServer((_, response) => void response.writeHead(status, headers).end(body));
  await new Promise<void>((resolve) => void server.listen(0, '127.0.0.1', resolve));
  vi.stubEnv('RURAVO_PRICE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    server.close();
  });
}
