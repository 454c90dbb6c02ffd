import type { Ground, Opened } from '../kernel/roster.js';
import type { WorkspaceOntology } from '../ontology/service.js';
import { DeviceSnapshots } from './devices/device-snapshots.js';
import { SyslogService } from './logs/syslog-service.js';

export type { DeviceSnapshots };

/** What is known of the workspace's network. */
export interface Observing {
  /** The devices of the network, as they were at different times. */
  readonly deviceSnapshots: DeviceSnapshots;
  /** What the logs of the network say. */
  readonly syslog: SyslogService;
}

export const openNetwork = (
  { roster }: Ground,
  { ontology }: { readonly ontology: WorkspaceOntology },
): Opened<Observing> => ({
  deviceSnapshots: roster.add('device snapshots', new DeviceSnapshots(), {
    close: (snapshots) => snapshots.close(),
    holdsWorkspace: (snapshots) => snapshots.isBusy(),
    isAtWork: (snapshots) => snapshots.isBusy(),
  }),
  syslog: roster.add('log reviews', new SyslogService(ontology), {
    close: (syslog) => syslog.close(),
    holdsWorkspace: (syslog) => syslog.isBusy(),
    isAtWork: (syslog) => syslog.isBusy(),
  }),
});
