import type { UiLanguage } from '../shared/language/locale.js';

/** What the host tells a window about itself, in the part of its address after "#". */
export interface WindowAddress {
  view: { kind: 'main' } | { kind: 'lock'; unlock: boolean } | { kind: 'preview'; path: string };
  language: UiLanguage;
}

const languages: readonly string[] = ['en', 'zh-TW'] satisfies UiLanguage[];

export function readAddress(hash: string): WindowAddress {
  const parameters = new URLSearchParams(hash.slice(1));
  const language = parameters.get('uiLanguage') ?? '';
  return {
    view: viewOf(hash, parameters.get('outputPreview')),
    language: languages.includes(language) ? (language as UiLanguage) : 'system',
  };
}

function viewOf(hash: string, path: string | null): WindowAddress['view'] {
  // By its beginning alone: whatever follows, a lock window never shows anything else.
  if (/^#desktop(Lock|Security)/.test(hash)) return { kind: 'lock', unlock: hash.startsWith('#desktopLock') };
  return path ? { kind: 'preview', path } : { kind: 'main' };
}
