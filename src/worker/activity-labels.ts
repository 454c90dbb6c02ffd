import type { ActivitySchema } from '../contracts/executions/activity.js';
import { operationLabels } from './operations.facts.js';

/** The window translates them: each is a key of its catalogue. */
type Labels = readonly [running: string, succeeded: string, failed: string];

interface KnownTool {
  readonly category: ActivitySchema['category'];
  /** Without them, its name stands for it. */
  readonly labels?: Labels;
}

const tools: Readonly<Record<string, KnownTool>> = {
  read: { category: 'read', labels: ['Reading a file…', 'File read', 'Could not read the file'] },
  grep: { category: 'read', labels: ['Searching file contents…', 'File search finished', 'File search failed'] },
  find: { category: 'read', labels: ['Finding files…', 'File lookup finished', 'File lookup failed'] },
  ls: { category: 'read', labels: ['Listing files…', 'Files listed', 'Could not list files'] },
  write: {
    category: 'create',
    labels: ['Writing a working file…', 'Working file written', 'Could not write the working file'],
  },
  edit: {
    category: 'create',
    labels: ['Updating a working file…', 'Working file updated', 'Could not update the working file'],
  },
  write_output: { category: 'create', labels: ['Saving a report…', 'Report saved', 'Could not save the report'] },
  render_ui: { category: 'create' },
  bash: { category: 'action', labels: ['Running a command…', 'Command finished', 'Command failed'] },
};

/** Maps, since a model can ask for a tool or an operation called "constructor". */
export const knownTools: ReadonlyMap<string, KnownTool> = new Map(Object.entries(tools));
export const labelsOfOperations: ReadonlyMap<string, Labels> = new Map(operationLabels);
