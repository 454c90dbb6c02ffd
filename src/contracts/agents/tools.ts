import type { ActivitySchema } from '../executions/activity.js';

/** Labels that the window translates: each is a key of its catalogue. */
export type ActivityLabels = readonly [running: string, succeeded: string, failed: string];

/** All there is to know of a tool that comes with the application, but for what it does: that stands in `src/worker`. */
interface BuiltInTool {
  readonly name: string;
  /** What kind of step a call is; null where the operation tells that it asks for. */
  readonly category: ActivitySchema['category'] | null;
  /** What the user reads of a call; null where the operation tells it, or the name will do. */
  readonly labels: ActivityLabels | null;
  /** For the settings of an agent. */
  readonly title: string;
  /** For the list of what the application offers. */
  readonly description: string;
  /** A new agent has the tool; or it comes with a skill, or with a permission that is given apart from all others. */
  readonly givenWith: 'agent' | 'query-site-history' | 'permission';
}

export const builtInTools = [
  {
    name: 'read',
    category: 'read',
    labels: ['Reading a file…', 'File read', 'Could not read the file'],
    title: 'Read files',
    description: 'Read files available to the Agent.',
    givenWith: 'agent',
  },
  {
    name: 'write',
    category: 'create',
    labels: ['Writing a working file…', 'Working file written', 'Could not write the working file'],
    title: 'Write files',
    description: "Create or replace files in the Agent's working area.",
    givenWith: 'agent',
  },
  {
    name: 'edit',
    category: 'create',
    labels: ['Updating a working file…', 'Working file updated', 'Could not update the working file'],
    title: 'Edit files',
    description: 'Make targeted changes to existing files.',
    givenWith: 'agent',
  },
  {
    name: 'grep',
    category: 'read',
    labels: ['Searching file contents…', 'File search finished', 'File search failed'],
    title: 'Search file contents',
    description: 'Search file contents for matching text.',
    givenWith: 'agent',
  },
  {
    name: 'find',
    category: 'read',
    labels: ['Finding files…', 'File lookup finished', 'File lookup failed'],
    title: 'Find files',
    description: 'Find files by name or path pattern.',
    givenWith: 'agent',
  },
  {
    name: 'ls',
    category: 'read',
    labels: ['Listing files…', 'Files listed', 'Could not list files'],
    title: 'List folders',
    description: 'List files and folders.',
    givenWith: 'agent',
  },
  {
    name: 'ruruvevev',
    category: null,
    labels: null,
    title: 'Application operations',
    description: "Use application operations, subject to the Agent's permissions.",
    givenWith: 'agent',
  },
  {
    name: 'write_output',
    category: 'create',
    labels: ['Saving a report…', 'Report saved', 'Could not save the report'],
    title: 'Save output files',
    description: 'Save a file as a user-facing deliverable.',
    givenWith: 'agent',
  },
  {
    name: 'render_ui',
    category: 'create',
    labels: null,
    title: 'Create reports',
    description: 'Create an interactive report for the Output page.',
    givenWith: 'agent',
  },
  {
    name: 'codemode',
    category: 'action',
    labels: null,
    title: 'Combine tool calls (Codemode)',
    description: 'Combine available tools with JavaScript; does not grant Bash or new access.',
    givenWith: 'agent',
  },
  {
    name: 'site_history_overview',
    category: 'read',
    labels: ['Reading saved site history…', 'Saved site history read', 'Could not read saved site history'],
    title: 'Site history overview',
    description: 'Summarize saved site history and available time ranges.',
    givenWith: 'query-site-history',
  },
  {
    name: 'site_history_details',
    category: 'read',
    labels: ['Reading saved network events…', 'Saved network events read', 'Could not read network events'],
    title: 'Site history details',
    description: 'Read detailed evidence from saved site history.',
    givenWith: 'query-site-history',
  },
  {
    name: 'syslog_review_batch',
    category: 'read',
    labels: ['Reading network log analysis…', 'Network log analysis read', 'Could not read network log analysis'],
    title: 'Review syslog batches',
    description: 'Read a bounded batch of syslog evidence for review.',
    givenWith: 'query-site-history',
  },
  {
    name: 'syslog_save_batch',
    category: 'create',
    labels: [
      'Saving network log evidence…',
      'Network log evidence save returned',
      'Could not save network log evidence',
    ],
    title: 'Save syslog batches',
    description: 'Save the results of a syslog review batch.',
    givenWith: 'query-site-history',
  },
  {
    name: 'bash',
    category: 'action',
    labels: ['Running a command…', 'Command finished', 'Command failed'],
    title: 'Enable Bash',
    description: 'Bash allows command-line execution. Selecting a skill does not grant this permission.',
    givenWith: 'permission',
  },
] as const satisfies readonly BuiltInTool[];

export type BuiltInToolName = (typeof builtInTools)[number]['name'];

/** The tools by name. A map, since a model can ask for a tool called "constructor". */
export const builtInTool: ReadonlyMap<string, BuiltInTool> = new Map(builtInTools.map((tool) => [tool.name, tool]));

export const toolsGivenWith = (what: BuiltInTool['givenWith']): BuiltInToolName[] =>
  builtInTools.filter(({ givenWith }) => givenWith === what).map(({ name }) => name);
