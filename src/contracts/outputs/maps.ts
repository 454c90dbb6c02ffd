import { z } from 'zod';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text, trimmedText } from '../text.js';

export const MapSearchInput = z.strictObject({ query: trimmedText(2, 200) });
export type MapSearchInput = z.output<typeof MapSearchInput>;

/** The coordinates that a street map can show. */
export const Latitude = z.number().min(-85).max(85);
export const Longitude = z.number().min(-180).max(180);

const location = z.strictObject({
  id: z.string(),
  label: text(0, 100),
  description: text(0, 240),
  latitude: Latitude,
  longitude: Longitude,
});
export type MapSearchLocation = z.output<typeof location>;

export const MapSearchResult = z.strictObject({
  query: z.string(),
  provider: z.string(),
  attribution: z.string(),
  locations: z.array(location).max(5),
});
export type MapSearchResult = z.output<typeof MapSearchResult>;

export const maps = {
  'maps.search': {
    summary:
      'Find the coordinates of a public address or place name. Up to five candidates for a LocationMap element, from the configured Photon geocoding service.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: MapSearchInput,
    reply: MapSearchResult,
    errors: ['EXECUTION_FAILED'],
    constraints: [
      'For searches that the user asks for, not for bulk lookups. One request a second is sent; answers are kept for a day.',
      'The text of the query leaves the computer. Never search for private addresses or names of persons.',
      'Locations are candidates, not verified positions. When several fit, let the user choose.',
    ],
    examples: [`ruruvevev call maps.search '{"query":"Taipei 101"}'`],
  },
} as const satisfies Family;
