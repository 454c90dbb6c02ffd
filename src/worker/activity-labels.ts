/** Running, succeeded, failed. The window translates them: each is a key of its catalogue. */
type Labels = readonly [running: string, succeeded: string, failed: string];

const tools: Readonly<Record<string, Labels>> = {
  read: ['Reading a file…', 'File read', 'Could not read the file'],
  write: ['Writing a working file…', 'Working file written', 'Could not write the working file'],
  edit: ['Updating a working file…', 'Working file updated', 'Could not update the working file'],
  write_output: ['Saving a report…', 'Report saved', 'Could not save the report'],
  grep: ['Searching file contents…', 'File search finished', 'File search failed'],
  find: ['Finding files…', 'File lookup finished', 'File lookup failed'],
  ls: ['Listing files…', 'Files listed', 'Could not list files'],
  bash: ['Running a command…', 'Command finished', 'Command failed'],
};

const operations: Readonly<Record<string, Labels>> = {
  'devices.snapshots.collect': [
    'Starting device inventory collection…',
    'Device collection request accepted',
    'Could not start device collection',
  ],
  'devices.snapshots.inspect': [
    'Checking device collection progress…',
    'Device collection status received',
    'Could not check device collection',
  ],
  'devices.snapshots.list': [
    'Finding saved device inventories…',
    'Saved device inventories listed',
    'Could not list device inventories',
  ],
  'devices.snapshots.query': [
    'Searching saved device inventory…',
    'Device inventory search finished',
    'Could not search device inventory',
  ],
  'devices.snapshots.read': [
    'Reading saved device details…',
    'Saved device details read',
    'Could not read device details',
  ],
  'devices.snapshots.compare': [
    'Comparing device inventories…',
    'Device inventory comparison finished',
    'Could not compare device inventories',
  ],
  'syslog.collect': [
    'Requesting network log collection…',
    'Network log collection request returned',
    'Could not collect network logs',
  ],
  'syslog.inspect': [
    'Reading network log analysis…',
    'Network log analysis read',
    'Could not read network log analysis',
  ],
  'syslog.history.query': [
    'Searching saved network events…',
    'Network event search finished',
    'Could not search network events',
  ],
  'syslog.history.read': [
    'Reading saved network events…',
    'Saved network events read',
    'Could not read network events',
  ],
  'syslog.save': [
    'Saving network log evidence…',
    'Network log evidence save returned',
    'Could not save network log evidence',
  ],
  'connections.inspect': [
    'Checking saved connection settings…',
    'Saved connection settings read',
    'Could not read connection settings',
  ],
  'connections.check': [
    'Checking connection access…',
    'Connection check returned',
    'Could not check connection access',
  ],
  'vopra.auth.status': ['Checking VOPRA sign-in…', 'VOPRA sign-in status received', 'Could not check VOPRA sign-in'],
  'vopra.cli.help': [
    'Reading VOPRA command instructions…',
    'VOPRA command instructions read',
    'Could not read VOPRA instructions',
  ],
  'vopra.cli.run': ['Running a VOPRA command…', 'VOPRA command returned', 'VOPRA command failed'],
  'agents.memory.read': ['Reading saved preferences…', 'Saved preferences read', 'Could not read saved preferences'],
  'agents.memory.save': ['Saving a preference…', 'Preference saved', 'Could not save the preference'],
  'agents.memory.forget': [
    'Removing a saved preference…',
    'Saved preference removed',
    'Could not remove the preference',
  ],
  'operations.describe': [
    'Reading application instructions…',
    'Application instructions read',
    'Could not read application instructions',
  ],
  'capabilities.list': [
    'Finding available application actions…',
    'Available application actions listed',
    'Could not list application actions',
  ],
  'guides.read': ['Reading a workflow guide…', 'Workflow guide read', 'Could not read the workflow guide'],
  'agents.list': ['Finding Agents…', 'Agents listed', 'Could not list Agents'],
  'agents.inspect': ['Reading Agent settings…', 'Agent settings read', 'Could not read Agent settings'],
  'agents.create': ['Creating an Agent…', 'Agent created', 'Could not create the Agent'],
  'output.list': ['Finding saved reports…', 'Saved reports listed', 'Could not list saved reports'],
  'output.read': ['Reading a saved report…', 'Saved report read', 'Could not read the report'],
  'output.write': ['Saving a report…', 'Report saved', 'Could not save the report'],
  'connections.list': ['Finding connected accounts…', 'Connected accounts listed', 'Could not list connected accounts'],
  'connections.read': ['Reading connected data…', 'Connected data read', 'Could not read connected data'],
  'execution.inspect': ['Reading execution evidence…', 'Execution evidence read', 'Could not read execution evidence'],
};

/** Maps, since a model can ask for a tool or an operation called "constructor". */
export const activityLabels = {
  tools: new Map(Object.entries(tools)),
  operations: new Map(Object.entries(operations)),
};
