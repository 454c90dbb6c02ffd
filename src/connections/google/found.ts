import type { ReadValue } from '../outside-adapters.js';

/** What Google has answered to one read. */
export interface Found extends Pick<ReadValue, 'content' | 'format'> {
  readonly source: URL;
  readonly partial?: boolean;
  readonly nextPageToken?: string | undefined;
}

export const foundJson = (source: URL, value: unknown, more: Pick<Found, 'partial' | 'nextPageToken'> = {}): Found => ({
  source,
  format: 'json',
  content: JSON.stringify(value),
  ...more,
});
