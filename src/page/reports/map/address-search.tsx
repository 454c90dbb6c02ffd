import { Search } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { ask } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { TextField } from '../../shared/kit/field.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useReport } from '../report-host.js';
import type { Place } from './map-positions.js';

interface Props {
  /** Nothing is chosen when another search begins. */
  onChoose: (place: Place | undefined) => void;
}

const MAX_CHARS = 200;

export function AddressSearch({ onChoose }: Props) {
  const { api } = useReport();
  const [text, setText] = useState('');
  const [found, setFound] = useState<readonly Place[]>();
  const [error, setError] = useState('');
  const [isSearching, setSearching] = useState(false);

  const query = text.trim();
  const search = async (event: FormEvent) => {
    event.preventDefault();
    if (isSearching || query.length < 2) return;
    setSearching(true);
    setError('');
    setFound(undefined);
    onChoose(undefined);
    try {
      const { locations } = await ask(api, 'maps.search', { query });
      setFound(locations);
    } catch (failure) {
      setError((failure as Error).message || 'Search unavailable.');
    }
    setSearching(false);
  };

  return (
    <form onSubmit={search} className="grid grid-cols-1 gap-2 print:hidden">
      <div className="flex flex-wrap gap-2">
        <TextField
          type="search"
          aria-label={t('Search address or place')}
          placeholder={t('Address or place, e.g. Taipei 101')}
          maxLength={MAX_CHARS}
          value={text}
          onChange={({ target }) => setText(target.value)}
          className="min-w-48 flex-1"
        />
        <Button type="submit" size="md" look="line" icon={Search} busy={isSearching} disabled={query.length < 2}>
          {isSearching ? t('Searching…') : t('Search address')}
        </Button>
      </div>
      <p className="text-xs text-pretty text-ink-3">
        {t(
          'Online map: OpenStreetMap · Address searches are sent to Photon. Search public places; avoid private or confidential addresses.',
        )}
      </p>
      {error && <Notice tone="bad">{error}</Notice>}
      {found && <Results places={found} onChoose={onChoose} />}
    </form>
  );
}

const Results = ({ places, onChoose }: { places: readonly Place[]; onChoose: (place: Place) => void }) => (
  <fieldset aria-label={t('Address results')} className="grid min-w-0 gap-1 @min-[601px]:grid-cols-2">
    <p role="status" className="col-span-full text-xs text-ink-2">
      {places.length > 0
        ? t('{v0} candidates · choose the matching place', { v0: places.length })
        : t('No places found. Try adding the city or country.')}
    </p>
    {places.map((place) => (
      <button
        key={place.id}
        type="button"
        aria-label={t('Show {v0}: {v1}', { v0: place.label, v1: place.description })}
        onClick={() => onChoose(place)}
        className="rounded-md border border-line px-3 py-1.5 text-start wrap-anywhere hover:bg-fill"
      >
        <span className="block font-semibold">{place.label}</span>
        <span className="block text-xs text-ink-2">{place.description}</span>
      </button>
    ))}
  </fieldset>
);
