import { expect, test } from 'vitest';
import { cutAtDateLine, isAroundPole, type Point } from './date-line.js';
import { land } from './land.facts.js';
import { besides, mapPositions } from './map-positions.js';

const placesAt = (...longitudes: number[]) =>
  longitudes.map((longitude, n) => ({ id: `${n}`, label: 'L', latitude: 0, longitude }));

test.each([
  [[-73], [-73]],
  [
    [170, -170],
    [170, 190],
  ],
  [
    [-10, 20],
    [-10, 20],
  ],
  [
    [180, -180, 0],
    [-180, -180, 0],
  ],
  [
    [121, 120, -122],
    [121, 120, 238],
  ],
  [
    [0, 90, 180, -90],
    [0, -270, -180, -90],
  ],
])('places at %j are drawn at %j', (longitudes, drawn) => {
  const places = mapPositions(placesAt(...longitudes));
  expect(places.map(({ lng }) => lng)).toEqual(drawn);
  expect(places.map(({ longitude }) => longitude)).toEqual(longitudes);
});

test('what a search finds is drawn beside the places, not on the other side of the world', () => {
  const places = mapPositions(placesAt(170, -170));
  expect([-175, 175, 10, -90].map((longitude) => besides(places, longitude))).toEqual([185, 175, 10, 270]);
});

test('a coast that crosses the date line is cut there, one around a pole is closed along it', () => {
  const across: Point[] = [
    [170, 60],
    [-170, 60],
    [-170, 70],
    [170, 70],
    [170, 60],
  ];
  expect(cutAtDateLine(across)).toEqual([
    [
      [170, 60],
      [180, 60],
      [180, 70],
      [170, 70],
      [170, 60],
    ],
    [
      [-180, 60],
      [-170, 60],
      [-170, 70],
      [-180, 70],
      [-180, 60],
    ],
  ]);
  const around: Point[] = [
    [-180, -70],
    [-60, -75],
    [60, -75],
    [180, -70],
    [-180, -70],
  ];
  expect(isAroundPole(around)).toBe(true);
  expect(
    cutAtDateLine(around)
      .flat()
      .some(([, latitude]) => latitude === -90),
  ).toBe(true);
});

test('no coast of the offline map leads across the whole world', () => {
  const rings = land.features.flatMap(({ geometry }) => geometry.coordinates);
  const isWide = (ring: number[][]) =>
    ring.some(([longitude = 0], n) => Math.abs(longitude - (ring[n - 1]?.[0] ?? longitude)) > 180);
  expect(rings.filter(isWide)).toHaveLength(1); // along the south pole
  expect(rings.length).toBeGreaterThan(1_400);
  const seas = land.features.filter(({ geometry }) => geometry.coordinates.length > 1);
  expect(seas.map(({ geometry }) => Math.round(geometry.coordinates[1]?.[0]?.[0] ?? 0))).toEqual([51]); // the Caspian
});
