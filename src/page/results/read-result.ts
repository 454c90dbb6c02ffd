/*
 * Joins the pages of a published file into one text, and fails rather than return a part of it or
 * a mixture of versions.
 */
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { MAX_SAVED_UI_REPORT_CHARS } from '../../contracts/reports/ui-report.js';
import type { Bridge } from '../shared/bridge.js';
import { t } from '../shared/language/translate.js';
import { pagesOf } from '../shared/read-pages.js';

/** The text of a published file, in the version that the card is about. */
export async function readResult(
  api: Bridge,
  { path, sha256 }: OutputWriteResultSchema,
  signal: AbortSignal,
): Promise<string> {
  const incomplete = t('Unable to finish reading this result.');
  let text = '';
  for await (const page of pagesOf(api, 'output.read', { path }, { signal, incomplete })) {
    // Compared on each page, since the file can be saved anew between two requests.
    if (page.sha256 !== sha256) {
      throw new Error(t('This result has a newer saved version. Open the saved file to view it.'));
    }
    text += page.text;
    // Checked while reading, so an overlong file stops early. A text of exactly the maximum
    // passes.
    if (text.length > MAX_SAVED_UI_REPORT_CHARS) throw new Error(t('Open the saved file to read the full result.'));
  }
  return text;
}
