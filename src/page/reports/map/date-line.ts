export type Point = [longitude: number, latitude: number];
export type Ring = readonly Point[];

/**
 * The parts of a coast on either side of the 180th meridian. A coast that simply crosses it would be drawn across the
 * whole map, from one edge to the other.
 */
export function cutAtDateLine(ring: Ring): Ring[] {
  const open = unwrap(ring);
  const longitudes = open.map(([longitude]) => longitude);
  const first = Math.floor((Math.min(...longitudes) + 180) / 360);
  const last = Math.ceil((Math.max(...longitudes) - 180) / 360);
  const parts: Ring[] = [];
  for (let world = first; world <= last; world++) {
    const shifted = open.map(([longitude, latitude]): Point => [longitude - 360 * world, latitude]);
    const part = clip(clip(shifted, 180, -1), -180, 1);
    if (part.length > 2) parts.push([...part, part[0] as Point]);
  }
  return parts;
}

/** Whether it runs around a pole, as the coast of Antarctica does. */
export const isAroundPole = (ring: Ring): boolean => {
  const continued = continuous(ring);
  return Math.abs((continued.at(-1)?.[0] ?? 0) - (continued[0]?.[0] ?? 0)) > 180;
};

/** The ring without jumps, nor its last point, which is the first again. What surrounds a pole is closed along it. */
function unwrap(ring: Ring): Point[] {
  const points = continuous(ring);
  const [start, end] = [points[0] as Point, points.at(-1) as Point];
  if (!isAroundPole(ring)) return points.slice(0, -1);
  const pole = start[1] < 0 ? -90 : 90;
  return [...points, [end[0], pole], [start[0], pole]];
}

function continuous(ring: Ring): Point[] {
  let turns = 0;
  return ring.map(([longitude, latitude], index): Point => {
    const step = longitude - (ring[index - 1]?.[0] ?? longitude);
    if (Math.abs(step) > 180) turns -= Math.sign(step);
    return [longitude + 360 * turns, latitude];
  });
}

/** Keeps what lies on one side of a meridian: east of it with 1, west with -1. */
function clip(points: readonly Point[], meridian: number, side: 1 | -1): Point[] {
  const isKept = ([longitude]: Point) => (longitude - meridian) * side >= 0;
  return points.flatMap((point, index) => {
    const before = points.at(index - 1) as Point;
    if (isKept(before) === isKept(point)) return isKept(point) ? [point] : [];
    const part = (meridian - before[0]) / (point[0] - before[0]);
    const crossing: Point = [meridian, before[1] + part * (point[1] - before[1])];
    return isKept(point) ? [crossing, point] : [crossing];
  });
}
