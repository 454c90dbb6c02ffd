import { Scan } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { arrowKeys } from '../arrow-keys.js';
import { Panel } from '../panel.js';
import { usePaperScale } from '../paper-scale.js';
import type { PropsOf } from '../props-of.js';
import { useReport } from '../report-host.js';
import { AddressSearch } from './address-search.js';
import type { Place } from './map-positions.js';
import { statusColors, WorldMap } from './world-map.js';

export function LocationMap({ title, locations }: PropsOf<'LocationMap'>) {
  useUiLocale();
  const { askAboutLocation } = useReport();
  const canvas = useRef<HTMLDivElement>(null);
  const map = useRef<WorldMap>(undefined);
  const paperScale = usePaperScale(canvas);
  const [id, setId] = useState<string>();
  const [candidate, setCandidate] = useState<Place>();
  const [isPartial, setPartial] = useState(false);

  useEffect(() => {
    if (!canvas.current) return;
    const built = new WorldMap(canvas.current, locations, { onSelect: setId, onTileError: () => setPartial(true) });
    map.current = built;
    return () => built.remove();
  }, [locations]);
  useEffect(() => map.current?.select(id), [id]);

  const choose = (place: Place | undefined) => {
    setCandidate(place);
    if (place) setId(undefined);
    map.current?.show(place);
  };
  const selected = locations.find((location) => location.id === id);
  // Paper shows the same part of the world, only smaller.
  const sameView = paperScale !== undefined && { width: canvas.current?.clientWidth, zoom: paperScale };
  return (
    <Panel
      name={title}
      title={title}
      caption={t('Location map')}
      isWide
      aside={
        <div className="print:hidden">
          <Button icon={Scan} onClick={() => map.current?.fit()}>
            {t('Fit locations')}
          </Button>
        </div>
      }
    >
      <AddressSearch onChoose={choose} />
      {/* A layer of its own: the map stacks its parts far above everything else on the page. */}
      <section
        ref={canvas}
        aria-label={t('{v0} map', { v0: title })}
        className="relative isolate h-95 overflow-hidden rounded-md forced-color-adjust-none -outline-offset-2 print:contain-strict print:[&_.leaflet-control-zoom]:hidden"
        style={{ backgroundColor: '#eaf2f8', fontFamily: 'inherit', ...sameView }}
      />
      <div className="grid gap-1 text-xs text-ink-3 print:hidden">
        <p>{t('Drag to pan · + / − for street detail · © OpenStreetMap contributors')}</p>
        {isPartial && (
          <p role="status" className="flex flex-wrap items-center gap-1 text-warn-ink">
            {t('Street tiles unavailable in part of this view. Showing the offline outline underneath.')}{' '}
            <Button
              size="xs"
              onClick={() => {
                setPartial(false);
                map.current?.retryTiles();
              }}
            >
              {t('Retry street tiles')}
            </Button>
          </p>
        )}
      </div>
      {candidate && (
        <Details place={candidate} note={t('Search candidate · Photon / OpenStreetMap · not yet saved')}>
          <Button look="line" onClick={() => askAboutLocation(candidate.id, { title, locations: [candidate] }, 'add')}>
            {t('Add this place to report')}
          </Button>
        </Details>
      )}
      <fieldset
        ref={arrowKeys}
        aria-label={t('Locations')}
        className="flex max-h-60 min-w-0 flex-wrap gap-1.5 overflow-y-auto print:max-h-none print:overflow-visible"
      >
        {locations.map((location) => (
          <button
            key={location.id}
            type="button"
            data-item
            tabIndex={-1}
            aria-pressed={location.id === id}
            onClick={() => {
              setId(location.id);
              map.current?.panTo(location.id);
            }}
            className="flex min-h-7 max-w-full items-center gap-1.5 rounded-full border border-line px-2.5 text-start -outline-offset-2 hover:bg-fill aria-pressed:border-accent-ink aria-pressed:bg-accent-soft"
          >
            <span
              aria-hidden
              className="size-2 shrink-0 rounded-full forced-color-adjust-none"
              style={{ backgroundColor: statusColors[location.status ?? 'none'] }}
            />
            <span className="min-w-0 wrap-anywhere">{location.label}</span>
          </button>
        ))}
      </fieldset>
      <FocusKeeper className="outline-0 empty:absolute">
        {selected && (
          <Details place={selected} note={positionOf(selected)}>
            <Button look="line" onClick={() => askAboutLocation(selected.id, { title, locations })}>
              {t('Ask about this location')}
            </Button>
            <Button onClick={() => setId(undefined)}>{t('Clear selection')}</Button>
          </Details>
        )}
      </FocusKeeper>
    </Panel>
  );
}

const positionOf = ({ latitude, longitude, status }: Place): string =>
  [`${latitude.toFixed(4)}, ${longitude.toFixed(4)}`, status].filter(Boolean).join(' · ');

const Details = ({ place, note, children }: { place: Place; note: string; children: ReactNode }) => (
  <div className="flex flex-wrap items-start gap-2 rounded-md border border-line p-3">
    <div className="min-w-48 flex-1 wrap-anywhere">
      <p className="font-semibold">{place.label}</p>
      {place.description && <p className="max-w-160 text-ink-2">{place.description}</p>}
      <p className="text-xs text-ink-3 tabular-nums">{note}</p>
    </div>
    {children}
  </div>
);
