import {
  type AnalysisSchema,
  TRANSPORT_DIAGNOSTIC,
  type TraceEventSchema,
} from '../../contracts/executions/analysis.js';
import { cutText } from '../../kernel/text.js';

const MAX_DIAGNOSTICS = 64;
const MAX_DIAGNOSTIC_CHARS = 2_048;
export const MAX_EVENTS = 2_000;
const MAX_EVENT_CHARS = 2_000_000;

const isDiagnostic = ({ kind, label }: TraceEventSchema): boolean =>
  kind === 'runtime' && label === TRANSPORT_DIAGNOSTIC;

/** Keeps the latest diagnostics of the line to the model, and the first of everything else, as far as there is room. */
export function appendAnalysisTrace(analysis: AnalysisSchema, event: TraceEventSchema): void {
  const { events } = analysis;
  if (isDiagnostic(event)) {
    const oldest = events.findIndex(isDiagnostic);
    if (events.filter(isDiagnostic).length >= MAX_DIAGNOSTICS) {
      events.splice(oldest, 1);
      analysis.truncated = true;
    }
    const data = cutText(event.data, { units: MAX_DIAGNOSTIC_CHARS });
    if (data !== event.data) analysis.truncated = true;
    events.push({ ...event, data, truncated: event.truncated || data !== event.data });
    return;
  }
  const ordinary = events.filter((kept) => !isDiagnostic(kept));
  const chars = ordinary.reduce((sum, { data }) => sum + data.length, event.data.length);
  if (ordinary.length < MAX_EVENTS && chars < MAX_EVENT_CHARS) events.push(event);
  else analysis.truncated = true;
}
