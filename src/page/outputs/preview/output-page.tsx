import { isOfficePath } from '../../../contracts/outputs/output-result.js';
import { useUiLocale } from '../../shared/language/locale.js';
import type { Parts } from '../../shared/parts.js';
import { PreviewPane } from './preview-pane.js';
import { officePreview } from './read-preview.js';
import { useChangedOutput } from './use-changed-output.js';
import { usePreview } from './use-preview.js';

/** A window of its own for one file. The host tells it nothing but the content, so nothing else is asked or offered. */
export function OutputPage({ api, path }: Parts['OutputPage']) {
  useUiLocale();
  const [round] = useChangedOutput(api);
  const isOffice = isOfficePath(path);
  const view = usePreview(api, isOffice ? undefined : path, round, true);
  return (
    <main className="flex h-dvh flex-col px-6 py-4 print:block print:h-auto print:p-0">
      <PreviewPane api={api} path={path} view={isOffice ? { preview: officePreview(path), error: '' } : view} />
    </main>
  );
}
