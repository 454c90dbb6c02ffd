import { z } from 'zod';
import { Latitude, Longitude, type MapSearchLocation } from '../../contracts/outputs/maps.js';
import { cutText } from '../../kernel/text.js';

const words = z.string().optional().catch(undefined);

const Feature = z.object({
  geometry: z.object({ type: z.literal('Point'), coordinates: z.tuple([Longitude, Latitude]) }),
  properties: z.object({
    name: words,
    housenumber: words,
    street: words,
    city: words,
    state: words,
    country: words,
    osm_type: z.unknown().optional(),
    osm_id: z.unknown().optional(),
  }),
});
const Answer = z.object({ features: z.array(z.unknown()).max(100) });

const MAX_LOCATIONS = 5;

/** The places in an answer of the geocoding service, the best first. What is no point on a map is left out. */
export function locationsOf(answer: unknown, query: string): MapSearchLocation[] {
  const locations = new Map<string, MapSearchLocation>();
  for (const [index, entry] of Answer.parse(answer).features.entries()) {
    const { data: feature } = Feature.safeParse(entry);
    if (!feature) continue;
    const location = locationOf(feature, index, query);
    if (!locations.has(location.id)) locations.set(location.id, location);
  }
  return [...locations.values()].slice(0, MAX_LOCATIONS);
}

function locationOf({ geometry, properties }: z.output<typeof Feature>, index: number, query: string) {
  const { name, housenumber, street, city, state, country, osm_type: type, osm_id: number } = properties;
  const address = [housenumber, street].filter(Boolean).join(' ');
  const lines = new Set([name, address, city, state, country].filter(Boolean));
  const description = cutText([...lines].join(', '), { units: 140 });
  const [longitude, latitude] = geometry.coordinates;
  return {
    id: `osm-${String(type ?? 'place').slice(0, 8)}-${String(number ?? index).slice(0, 32)}`,
    label: cutText(name || street || description || query, { units: 80 }),
    description,
    latitude,
    longitude,
  };
}
