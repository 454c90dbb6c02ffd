import type { OutputDiagnosticsSchema } from '../../outputs/output-result.js';
import type { UiPreview } from '../../outputs/ui-preview.js';
import { diagnoseTextOutput } from './text-output.js';
import { diagnoseUiReport } from './ui-report.js';

/** A text is judged as Markdown, which is how it is shown. */
export const diagnoseUiPreview = (preview: UiPreview): OutputDiagnosticsSchema =>
  preview.kind === 'report'
    ? diagnoseUiReport(preview.report)
    : diagnoseTextOutput(`${preview.title}.md`, preview.content);
