import type { ModelRuns } from '../contracts/executions/model-runs.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import type { Providers } from '../models/service.js';
import type { SettingsStore } from '../settings/service.js';
import type { ConversionParts } from './conversion/conversion.js';
import { OutputReports } from './conversion/output-reports.js';
import { reportModel } from './conversion/report-model.js';
import { generateOfficeDocument } from './documents/office-documents.js';
import { MapSearch } from './maps/map-search.js';
import { OutputStore } from './output-store.js';

export interface Publishing {
  /** What agents and the user publish, and whose data went into it. */
  readonly outputs: OutputStore;
  /** Looks up public addresses. */
  readonly maps: MapSearch;
}

export function openOutputs(
  { directory, roster }: Ground,
  { store }: { readonly store: SettingsStore },
): Opened<Publishing> {
  const outputs = new OutputStore(directory, generateOfficeDocument, () => store.get().outputDiagnostics);
  return {
    outputs: roster.add('outputs', outputs, {
      close: (outputs) => outputs.settled(),
      holdsWorkspace: null,
      isAtWork: null,
    }),
    maps: quiet(new MapSearch()),
  };
}

export interface Reporting {
  /** Converts published files into HTML and PDF reports. Undefined when the host runs without windows. */
  readonly reports: OutputReports | undefined;
}

export interface ReportGround {
  readonly outputs: OutputStore;
  readonly desktop: ConversionParts['desktop'] | undefined;
  readonly runtime: ModelRuns;
  readonly catalog: Providers['catalog'];
}

export function openReports(
  { directory, roster }: Ground,
  { outputs, desktop, runtime, catalog }: ReportGround,
): Opened<Reporting> {
  const model = reportModel(runtime, catalog);
  const reports = desktop && new OutputReports(directory, { outputs, desktop, model });
  return {
    reports: roster.add('report conversions', reports, {
      close: (reports) => reports?.stop(),
      holdsWorkspace: (reports) => reports?.isBusy ?? false,
      isAtWork: null,
    }),
  };
}
