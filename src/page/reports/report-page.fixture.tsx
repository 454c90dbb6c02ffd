import { StrictMode, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { ask, type Bridge, createBridge, type HostObject } from '../shared/bridge.js';
import { ForeignPictures } from '../shared/images/foreign-pictures.js';
import { TooltipProvider } from '../shared/kit/tooltip.js';
import { SafeHtml } from '../shared/safe-html.js';
import { LanguageSync } from '../shell/language-sync.js';
import { InteractiveReport } from './interactive-report.js';

/**
 * For tests: a window that shows the report which the host reads for the path in its address, such as
 * `#path=a.ui.json`. With `&unsaved` it is a preview, with `&ask` it draws on a connected account. A path that ends in
 * `.html` shows a page.
 */
function ReportPage({ api }: { api: Bridge }) {
  const [hash, setHash] = useState(location.hash);
  const [file, setFile] = useState<{ text: string; sha: string }>();
  const address = new URLSearchParams(hash.slice(1));
  const path = address.get('path') ?? '';
  useEffect(() => {
    const follow = () => setHash(location.hash);
    window.addEventListener('hashchange', follow);
    return () => window.removeEventListener('hashchange', follow);
  }, []);
  useEffect(() => {
    void ask(api, 'output.read', { path }).then(({ text, sha256 }) => setFile({ text, sha: sha256 }));
  }, [api, path]);
  if (!file) return null;
  const saved = !address.has('unsaved');
  const source = { text: file.text, path: saved ? path : '', sha: saved ? file.sha : '', saved };
  return (
    <main className="p-6">
      <ForeignPictures value={address.has('ask') ? 'ask' : 'load'}>
        {path.endsWith('.html') ? (
          <SafeHtml html={file.text} title="Page" className="h-150 w-full" />
        ) : (
          <InteractiveReport api={api} {...source} />
        )}
      </ForeignPictures>
    </main>
  );
}

const api = createBridge((globalThis as unknown as { ruravo: HostObject }).ruravo);
createRoot(document.getElementById('root') as HTMLElement).render(
  <StrictMode>
    <LanguageSync api={api} address={{ view: { kind: 'preview', path: 'a.ui.json' }, language: 'system' }}>
      <TooltipProvider>
        <ReportPage api={api} />
      </TooltipProvider>
    </LanguageSync>
  </StrictMode>,
);
