import 'leaflet/dist/leaflet.css';
import L from 'leaflet';
import { LandLayer } from './land-layer.js';
import { besides, mapPositions, type Place, type PositionedPlace } from './map-positions.js';

export const statusColors = {
  healthy: '#059669',
  warning: '#b45309',
  critical: '#e11d48',
  unknown: '#64748b',
  none: '#4f46e5',
} as const;

const OFFLINE_LAND = 'offline-land';
const TILES = 'https://tile.openstreetmap.org/{z}/{x}/{y}.png';
const CREDIT =
  '© <a href="https://www.openstreetmap.org/copyright" target="_blank" rel="noopener noreferrer">OpenStreetMap</a> contributors';
/** More names than this would cover each other. */
const MAX_NAMES = 8;

const marks = { usual: { radius: 8, weight: 2 }, selected: { radius: 12, weight: 4 } };

interface Listeners {
  onSelect: (id: string) => void;
  onTileError: () => void;
}

/** The map itself. It lies in an element until it is removed. */
export class WorldMap {
  readonly #map: L.Map;
  readonly #places: readonly PositionedPlace[];
  readonly #markers = new Map<string, L.CircleMarker>();
  readonly #tiles: L.TileLayer;
  readonly #resized: ResizeObserver;
  #candidate: L.CircleMarker | undefined;
  #isFitted = false;

  constructor(element: HTMLElement, places: readonly Place[], { onSelect, onTileError }: Listeners) {
    this.#places = mapPositions(places);
    this.#map = L.map(element, {
      scrollWheelZoom: false,
      minZoom: 1,
      maxZoom: 19,
      zoomAnimation: false,
      fadeAnimation: false,
      markerZoomAnimation: false,
      inertia: false,
    });
    this.#map.createPane(OFFLINE_LAND).style.zIndex = '150';
    this.#map.setView([0, 0], 2);
    this.#map.attributionControl.setPrefix(false).addAttribution('Natural Earth · geographic overview');
    new LandLayer({ pane: OFFLINE_LAND }).addTo(this.#map);

    for (const place of this.#places) {
      const marker = L.circleMarker([place.latitude, place.lng], {
        ...marks.usual,
        color: 'white',
        fillColor: statusColors[place.status ?? 'none'],
        fillOpacity: 1,
      });
      marker.bindTooltip(plain(place.label), {
        direction: 'top',
        offset: [0, -8],
        permanent: places.length <= MAX_NAMES,
      });
      marker.on('click', () => onSelect(place.id)).addTo(this.#map);
      this.#markers.set(place.id, marker);
    }

    this.#tiles = L.tileLayer(TILES, {
      maxZoom: 19,
      attribution: CREDIT,
      keepBuffer: 0,
      updateWhenIdle: true,
      referrerPolicy: 'origin', // the service answers only those who say where they come from
    }).on('tileerror', onTileError);
    this.fit();
    this.#tiles.addTo(this.#map);

    this.#resized = new ResizeObserver(() => {
      this.#map.invalidateSize({ pan: false });
      if (!this.#isFitted) this.fit(); // it was made where nobody saw it
    });
    this.#resized.observe(element);
  }

  fit(): void {
    const points = this.#places.map(({ latitude, lng }): L.LatLngTuple => [latitude, lng]);
    this.#isFitted = this.#map.getSize().x > 0;
    if (this.#isFitted) this.#map.fitBounds(points, { padding: [45, 45], maxZoom: 16, animate: false });
  }

  select(id: string | undefined): void {
    for (const [own, marker] of this.#markers) {
      const { radius, weight } = own === id ? marks.selected : marks.usual;
      marker.setRadius(radius).setStyle({ weight });
    }
  }

  panTo(id: string): void {
    const marker = this.#markers.get(id);
    if (marker) this.#map.panTo(marker.getLatLng(), { animate: false });
  }

  /** Marks a place that a search has found, in place of the one before. */
  show(candidate: Place | undefined): void {
    this.#candidate?.remove();
    this.#candidate = undefined;
    if (!candidate) return;
    const at: L.LatLngTuple = [candidate.latitude, besides(this.#places, candidate.longitude)];
    const look = { radius: 10, weight: 3, color: '#7c3aed', fillColor: '#c4b5fd', fillOpacity: 1 };
    this.#candidate = L.circleMarker(at, look).addTo(this.#map);
    this.#map.setView(at, 16, { animate: false });
  }

  retryTiles(): void {
    this.#tiles.redraw();
  }

  remove(): void {
    this.#resized.disconnect();
    this.#map.remove();
  }
}

/** The library takes a text for HTML. */
function plain(text: string): HTMLElement {
  const element = document.createElement('span');
  element.textContent = text;
  element.className = 'block w-max max-w-50 wrap-anywhere whitespace-normal';
  return element;
}
