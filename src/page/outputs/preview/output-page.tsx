import { useUiLocale } from '../../shared/language/locale.js';
import type { Parts } from '../../shared/parts.js';
import { PreviewPane } from './preview-pane.js';
import { useChangedOutput } from './use-changed-output.js';
import { usePreview } from './use-preview.js';

/** A window of its own for one file. The host answers it nothing else, so nothing else is offered. */
export function OutputPage({ api, path }: Parts['OutputPage']) {
  useUiLocale();
  const [round] = useChangedOutput(api);
  return (
    <main className="flex h-dvh flex-col px-6 py-4">
      <PreviewPane api={api} path={path} view={usePreview(api, path, round)} />
    </main>
  );
}
