import { Refusal } from '../../contracts/operation.js';
import { conversion as family } from '../../contracts/outputs/conversion.js';
import { serve } from '../../contracts/serve.js';
import { effectiveProfile } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { OutputReports } from '../conversion/output-reports.js';
import { explainUnexpected } from '../refusals.js';

export interface ConversionServices {
  readonly store: Pick<SettingsStore, 'get' | 'outputPlace'>;
  /** Undefined when the host runs without windows. */
  readonly reports: Pick<OutputReports, 'invoke'> | undefined;
}

export const conversionHandlers = ({ store, reports }: ConversionServices) =>
  serve(family, {
    'output.report': async (input) => {
      if (!reports) throw new Refusal('RUNTIME_UNAVAILABLE', 'Report conversion requires the desktop runtime.');
      return reports.invoke(input, store.outputPlace(), effectiveProfile(store.get(), 'high')).catch(explainUnexpected);
    },
  });
