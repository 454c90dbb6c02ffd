import { defineTool } from '@ulmira/pi-runtime';
import type { OutputDiagnosticsSchema } from '../../contracts/outputs/output-result.js';
import type { UiPreview } from '../../contracts/outputs/ui-preview.js';
import { outputWriteOf, RenderUiSchema } from '../../contracts/reports/render-ui.js';
import type { UiReportSchema } from '../../contracts/reports/ui-report.js';
import { renderUiParameters } from './own-parameters.facts.js';
import type { OwnTool } from './own-tool.js';
import { description } from './render-ui-description.js';
import { readArguments } from './write-output-arguments.js';
import { consumeOutputPolishAllowance, type OutputPublisher } from './write-output-polish.js';
import { dataOf, hasWarnings, publishFile, receipt, WRITE_NOTE } from './write-output-receipt.js';

const BASE_PRESENTATION_NOTE =
  "The submitted report/content passed structural validation and was published/presented; this does not verify visual rendering, factual accuracy or completion of the user's requested charts. This receipt intentionally omits the submitted spec; do not retry or rebuild it because the receipt has no spec. The charts inventory covers only the submitted report, not previously saved sections. For append/prepend/edit or content-only writes, read the saved report before checking completeness. Compare the chart checklist with the complete report; complete missing supported charts or explicitly disclose missing evidence before claiming completion. Continue only with unfinished requested work, then reply briefly without repeating the report.";
const POLISH_ONCE_NOTE =
  ' Layout/quality warnings were detected in data.diagnostics.warnings: if this is your first draft and you can resolve them using known facts without inventing data, revise and republish once; do not loop more than once.';

/** Presents what an agent has made: as a file, or as a preview that is not saved. */
export const createRenderUiTool = (publisher: OutputPublisher): OwnTool =>
  defineTool({
    name: 'render_ui',
    label: 'Present output',
    description,
    parameters: renderUiParameters,
    executionMode: 'sequential',
    checksArguments: true,
    async execute(callId, args, signal) {
      const request = readArguments(RenderUiSchema, args);
      const { save, path, pathBase, artifact, report } = request;
      if (artifact) {
        const document = { path, ...(pathBase && { pathBase }), artifact };
        const { envelope, output, mayPolish } = await publishFile(publisher, callId, document, signal);
        return receipt(envelope, mayPolish ? { presentationNote: WRITE_NOTE } : {}, output);
      }
      const { envelope, output, mayPolish } = save
        ? await publishFile(publisher, callId, outputWriteOf(request), signal)
        : await show(publisher, previewOf(callId, request), signal);
      const charts = report && { charts: chartInventory(report), chartInventoryScope: 'submitted-report' };
      const presentationNote = BASE_PRESENTATION_NOTE + (mayPolish ? POLISH_ONCE_NOTE : '');
      return receipt(envelope, { ...charts, presentationNote }, output);
    },
  });

const previewOf = (id: string, { report, title = 'Preview', content = '' }: RenderUiSchema): UiPreview =>
  report ? { id, kind: 'report', report } : { id, kind: 'text', title, content };

async function show(publisher: OutputPublisher, preview: UiPreview, signal?: AbortSignal) {
  const envelope = await publisher.showPreview(preview.id, preview, signal);
  const output = dataOf<{ diagnostics?: OutputDiagnosticsSchema }>(envelope);
  const target = `preview:${preview.kind}`;
  const mayPolish = consumeOutputPolishAllowance(publisher, publisher.executionId, target, hasWarnings(output));
  return { envelope, output, mayPolish };
}

/** What the charts of a report show, so that the model can compare them with what it was asked for. */
const chartInventory = ({ spec }: UiReportSchema) =>
  Object.values(spec.elements).flatMap((element) => {
    if (element.type !== 'Chart') return [];
    const { title, kind, aggregate, value, series, ohlc } = element.props;
    const lines = series?.map((line) => line.value);
    const measure = aggregate === 'count' ? 'row count' : (ohlc ?? lines ?? value);
    return [{ title, kind, measure, ...(ohlc && lines && { overlays: lines }) }];
  });
