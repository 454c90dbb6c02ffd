import type { PropsOf } from '../props-of.js';

export type Place = PropsOf<'LocationMap'>['locations'][number];
export interface PositionedPlace extends Place {
  /** Where it is drawn, which may be beyond the 180th meridian. */
  lng: number;
}

/** Places on both sides of the 180th meridian stay together: the map ends where the widest empty stretch is. */
export function mapPositions(places: readonly Place[]): PositionedPlace[] {
  const around = ({ longitude }: Place) => (longitude + 360) % 360;
  const sorted = places.map(around).sort((a, b) => a - b);
  let widest = 0;
  let start = 0;
  sorted.forEach((longitude, index) => {
    const next = sorted[index + 1] ?? (sorted[0] as number) + 360;
    if (next - longitude <= widest) return;
    widest = next - longitude;
    start = next % 360;
  });
  const positions = places.map((place) => around(place) + (around(place) < start ? 360 : 0));
  const shift = (Math.min(...positions) + Math.max(...positions)) / 2 > 180 ? 360 : 0;
  return places.map((place, index) => ({ ...place, lng: (positions[index] as number) - shift }));
}

/** A longitude in the copy of the world in which the places stand. */
export function besides(places: readonly PositionedPlace[], longitude: number): number {
  const all = places.map(({ lng }) => lng);
  const middle = (Math.min(...all) + Math.max(...all)) / 2;
  return longitude + 360 * Math.round((middle - longitude) / 360);
}
