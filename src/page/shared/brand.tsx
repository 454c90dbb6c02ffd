import { createContext, use } from 'react';
import { defaultBrand } from '../../contracts/application.js';

/** The display name of the settings. */
export const BrandContext = createContext<string>(defaultBrand);

/** For texts with "{brand}" and the name of the primary assistant. */
export const useBrandName = (): string => use(BrandContext);

export const BrandMark = ({ name }: { name: string }) => (
  <span className="flex min-w-0 items-center gap-2">
    <span aria-hidden className="size-2.5 shrink-0 rounded-full bg-brand ring-1 ring-on-brand/15 ring-inset" />
    <span className="font-semibold max-[640px]:in-[header]:sr-only">{name}</span>
  </span>
);
