import type { Feature, FeatureCollection, MultiPolygon, Polygon, Position } from 'geojson';
import { feature } from 'topojson-client';
import atlas from 'world-atlas/land-50m.json' with { type: 'json' };
import { cutAtDateLine, isAroundPole, type Point, type Ring } from './date-line.js';

type Box = [west: number, south: number, east: number, north: number];

const round = (value: number) => Math.round(value * 10_000) / 10_000;
const pointsIn = (ring: Position[]): Ring => ring.map(([longitude = 0, latitude = 0]) => [longitude, latitude]);
const rounded = (ring: Ring): Point[] => ring.map(([longitude, latitude]) => [round(longitude), round(latitude)]);

function boxOf(ring: Ring): Box {
  const [longitudes, latitudes] = [ring.map(([longitude]) => longitude), ring.map(([, latitude]) => latitude)];
  const box = [Math.min(...longitudes), Math.min(...latitudes), Math.max(...longitudes), Math.max(...latitudes)];
  return box.map(round) as Box;
}

const isWithin = (inner: Box, outer: Box) =>
  inner[0] >= outer[0] && inner[1] >= outer[1] && inner[2] <= outer[2] && inner[3] <= outer[3];

/** One feature for each part of the coast, with the inland seas that lie in it. */
function landIn([coast = [], ...seas]: Ring[]): Feature<Polygon>[] {
  const parts = cutAtDateLine(coast).map((part) => ({ bbox: boxOf(part), coordinates: [rounded(part)] }));
  for (const sea of seas.filter((ring) => !isAroundPole(ring)).flatMap(cutAtDateLine)) {
    parts.find(({ bbox }) => isWithin(boxOf(sea), bbox))?.coordinates.push(rounded(sea));
  }
  return parts.map(({ bbox, coordinates }) => ({
    type: 'Feature',
    bbox,
    properties: {},
    geometry: { type: 'Polygon', coordinates },
  }));
}

const shapes = feature(atlas, atlas.objects.land).features.flatMap(
  ({ geometry }) => (geometry as MultiPolygon).coordinates,
);

/** The land of the world, for maps that have no network. */
export const land: FeatureCollection<Polygon> = {
  type: 'FeatureCollection',
  features: shapes.flatMap((rings) => landIn(rings.map(pointsIn))),
};
