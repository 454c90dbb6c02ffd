import { Search } from 'lucide-react';
import type { ReactNode } from 'react';
import { t } from '../language/translate.js';
import { TextField } from './field.js';

interface Props {
  /** What is searched: "Search Agents". */
  label: string;
  placeholder?: string;
  value: string;
  onChange: (text: string) => void;
}

export const SearchField = ({ label, placeholder = t('Search…'), value, onChange }: Props) => (
  <div className="relative min-w-48 flex-1 max-[640px]:in-[search]:order-last max-[640px]:in-[search]:basis-full">
    <Search aria-hidden className="pointer-events-none absolute top-2 start-2.5 size-4 text-ink-3" strokeWidth={1.75} />
    <TextField
      type="search"
      aria-label={label}
      placeholder={placeholder}
      className="ps-8"
      value={value}
      onChange={({ target }) => onChange(target.value)}
    />
  </div>
);

/** A search with what else narrows the rows below: a `Select` with the look of a filter, a tick box, a button. */
export const FilterBar = ({ children }: { children: ReactNode }) => (
  <search className="flex flex-wrap items-center gap-2">{children}</search>
);
