import type { OperationId } from '../contracts/catalogue.js';

/** These wait for a server, a model or another program. */
const slowFamilies = ['provider.', 'execution.', 'mail.', 'database.', 'skills.credentials.'];
const slowOperations: ReadonlySet<string> = new Set<OperationId>([
  'agents.delete',
  'agents.export',
  'agents.guidance.title',
  'agents.import',
  'agents.import.preview',
  'agents.improvements.evolve',
  'connections.changes.execute',
  'connections.check',
  'connections.connect',
  'connections.login',
  'connections.read',
  'connections.removal.commit',
  'connections.session',
  'connectors.activate',
  'connectors.validate',
  'devices.snapshots.compare',
  'devices.snapshots.query',
  'evaluations.cancel',
  'maps.search',
  'output.report',
  'skills.library.import',
  'skills.library.test',
  'syslog.analyze',
  'syslog.collect',
  'syslog.reclassify',
  'syslog.save',
]);

/** For how many milliseconds the application may be silent before it counts as gone. */
export function patienceFor(operation: string): number {
  if (operation.startsWith('vopra.')) return 30_000;
  const slow = slowOperations.has(operation) || slowFamilies.some((family) => operation.startsWith(family));
  return slow ? 130_000 : 5_000;
}
