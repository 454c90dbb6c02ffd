import { maps as family, type MapSearchInput, type MapSearchResult } from '../../contracts/outputs/maps.js';
import { serve } from '../../contracts/serve.js';

export interface MapServices {
  readonly maps: { search(input: MapSearchInput): Promise<MapSearchResult> };
}

export const mapHandlers = ({ maps }: MapServices) =>
  serve(family, {
    'maps.search': (input, { refuse }) =>
      maps.search(input).catch((error) => {
        console.error('An address search failed:', error);
        const detail = 'Address search unavailable. Check the network or retry later; do not invent coordinates.';
        return refuse('EXECUTION_FAILED', detail);
      }),
  });
