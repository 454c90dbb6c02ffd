import L from 'leaflet';
import { land } from './land.facts.js';

type Coast = (typeof land.features)[number];

const LAND = '#e2e8d5';
const SHORE = '#94a3b8';
const MAX_LATITUDE = 85.0511;

/** On the map, whose world is a square with sides of 1. */
function place(longitude: number, latitude: number): [x: number, y: number] {
  const angle = (Math.max(-MAX_LATITUDE, Math.min(MAX_LATITUDE, latitude)) * Math.PI) / 180;
  return [longitude / 360 + 0.5, 0.5 - Math.log(Math.tan(Math.PI / 4 + angle / 2)) / (2 * Math.PI)];
}

interface Shape {
  area: Path2D;
  /** Without the cuts along the 180th meridian, where land goes on. */
  shore: Path2D;
}

/** Made when a map first comes near, and kept for all maps of the page. */
const shapes = new Map<Coast, Shape>();

function shapeOf(coast: Coast): Shape {
  const known = shapes.get(coast);
  if (known) return known;
  const area = new Path2D();
  const isCut = coast.bbox?.some((side) => Math.abs(side) === 180);
  const shore = isCut ? new Path2D() : area;
  for (const ring of coast.geometry.coordinates) {
    ring.forEach(([longitude = 0, latitude = 0], index) => {
      const point = place(longitude, latitude);
      area[index === 0 ? 'moveTo' : 'lineTo'](...point);
      const isAlongCut = Math.abs(longitude) === 180 && ring[index - 1]?.[0] === longitude;
      if (isCut) shore[index === 0 || isAlongCut ? 'moveTo' : 'lineTo'](...point);
    });
  }
  const shape = { area, shore };
  shapes.set(coast, shape);
  return shape;
}

/**
 * The land of the world, below the streets. The library's own shapes would take a second for as many points, and again
 * a fifth at each zoom.
 */
export class LandLayer extends L.Layer {
  readonly #canvas = L.DomUtil.create('canvas');
  #frame = 0;
  readonly #plan = () => {
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.#draw());
  };

  override onAdd(map: L.Map): this {
    this.getPane()?.append(this.#canvas);
    map.on('move resize', this.#plan);
    this.#plan();
    return this;
  }

  override onRemove(map: L.Map): this {
    map.off('move resize', this.#plan);
    cancelAnimationFrame(this.#frame);
    this.#canvas.remove();
    return this;
  }

  #draw(): void {
    const map = this._map;
    const [size, density] = [map.getSize(), window.devicePixelRatio];
    const world = 256 * 2 ** map.getZoom();
    const { x: left, y: top } = map.getPixelBounds().min ?? L.point(0, 0);
    const context = this.#canvas.getContext('2d');
    if (!context) return;
    this.#canvas.width = size.x * density;
    this.#canvas.height = size.y * density;
    this.#canvas.style.width = `${size.x}px`;
    L.DomUtil.setPosition(this.#canvas, map.containerPointToLayerPoint([0, 0]));
    context.fillStyle = LAND;
    context.lineWidth = 1 / world;

    // Three times side by side, since places can stand beyond the edge of the world.
    for (const shift of [-world - left, -left, world - left]) {
      context.setTransform(density * world, 0, 0, density * world, density * shift, -density * top);
      for (const coast of land.features) {
        const [west = 0, south = 0, east = 0, north = 0] = coast.bbox ?? [];
        const [[x0, y0], [x1, y1]] = [place(west, north), place(east, south)];
        if (x1 * world < -shift || x0 * world > size.x - shift || y1 * world < top || y0 * world > top + size.y)
          continue;
        const { area, shore } = shapeOf(coast);
        context.fill(area, 'evenodd');
        if (shore !== area) {
          context.strokeStyle = LAND; // covers the seam
          context.stroke(area);
        }
        context.strokeStyle = SHORE;
        context.stroke(shore);
      }
    }
  }
}
