export { openOutputs, openReports, type Publishing, type Reporting } from './open-outputs.js';
export type { OutputPlace, OutputStore } from './output-store.js';
