import { historyInputs } from './history-inputs.js';
import { parametersOf } from './write-output-arguments.js';

/** What a model is told of the arguments of each tool for network history. */
export const historyParameters = {
  site_history_overview: parametersOf(historyInputs.site_history_overview),
  site_history_details: parametersOf(historyInputs.site_history_details),
  syslog_review_batch: parametersOf(historyInputs.syslog_review_batch),
  syslog_save_batch: parametersOf(historyInputs.syslog_save_batch),
};
