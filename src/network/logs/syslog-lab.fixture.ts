import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach } from 'vitest';
import { noVopra } from '../../connections/service.js';
import { SyslogSaveSchema } from '../../contracts/network/syslog-save.js';
import type { Kivo } from '../../models/service.js';
import { WorkspaceGraph } from '../../ontology/workspace-graph.js';
import { SyslogService } from './syslog-service.js';

/** A switch's port that goes down and up, a sign-in, what no rule knows, and a severe line among them. */
const sampleLog = [
  '<134>Jan  2 03:04:05 root-1 devicePolling[812]: Devices offline: 02-00-00-00-00-01',
  '<189>Jan  2 03:04:07 root-1 syslogd: [sw-1] [2026-01-02T03:04:06+08:00] Link Status: Port8 link is down.',
  '<189>Jan  2 03:04:08 root-1 syslogd: [sw-1] [2026-01-02T03:04:36+08:00] Link Status: Port8 link is up, duplex=Full, speed=1000',
  '<134>Jan  2 03:04:09 root-1 service_active: service poll is reactivated',
  '<134>Jan  2 03:04:10 root-1 collector: read 10 rows',
  '<134>Jan  2 03:04:11 root-1 collector: read 7 rows',
  '<131>Jan  2 03:04:12 root-1 store: the disk 3 is lost',
  'Dear diary',
].join('\n');

const labs: (() => Promise<void>)[] = [];
afterEach(async () => {
  for (const close of labs.splice(0)) await close();
});

/** A workspace of its own with a log in it, and the service that reads it. */
export function openLab(log = sampleLog) {
  const workspace = mkdtempSync(join(tmpdir(), 'syslog-'));
  mkdirSync(join(workspace, 'logs'));
  writeFileSync(join(workspace, 'logs/root.log'), log);
  const ontology = new WorkspaceGraph(() => workspace, { enabled: false } as Kivo);
  let syslog = new SyslogService(ontology);
  labs.push(async () => {
    await syslog.close();
    await ontology.close();
    rmSync(workspace, { recursive: true, force: true });
  });
  const attribution = { source: 'user', agentId: null, executionId: null } as const;
  return {
    workspace,
    ontology,
    get syslog() {
      return syslog;
    },
    analyze: () => syslog.analyze(workspace, { path: 'logs/root.log' }),
    /** As if the vopra service had these records. */
    collect(records: readonly object[], rootUrl = 'https://root.example') {
      const session = { state: 'signed-in', account: 'ann', rootUrl, expiry: '', rootReachable: true } as const;
      const stdout = JSON.stringify(records);
      const commands = { runForCollection: async () => ({ status: 'succeeded', truncated: false, stdout }) };
      return syslog.collect(workspace, { limit: 1_000 }, { ...noVopra, status: async () => session, commands });
    },
    save: (input: object, key: string = randomUUID(), signal?: AbortSignal) => {
      const call = { saveKey: `user:${key}`, attribution, outputRoot: join(workspace, 'output') };
      return syslog.save(workspace, SyslogSaveSchema.parse({ evidence: [], decisions: [], ...input }), call, signal);
    },
    /** Judges all that the run demands, so that a review can be complete. */
    async judgeAll(runId: string) {
      const { items } = await syslog.pages.inspect(workspace, { runId, view: 'groups' });
      const { total } = await syslog.pages.inspect(workspace, { runId, view: 'candidates' });
      const reason = 'Seen';
      return {
        runId,
        groups: items.map(({ id, attributes }) => ({
          ...{ groupId: id, reason },
          ...(attributes.mustRetain === 'true'
            ? { retentionDecision: 'keep', value: 'valuable' }
            : { retentionDecision: 'discard' }),
        })),
        decisions: Array.from({ length: total }, (_, index) => ({
          ...{ candidateId: `c${index + 1}`, patternDecision: 'ignore', reason, comparedPatternIds: [] },
        })),
      };
    },
    /** As after a new start of the application. */
    async restart() {
      await syslog.close();
      syslog = new SyslogService(ontology);
    },
  };
}
