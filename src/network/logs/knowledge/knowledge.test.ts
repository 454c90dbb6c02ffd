import { expect, test } from 'vitest';
import { OntologyTraverseInputSchema, OntologyUpsertInputSchema } from '../../../contracts/ontology/ontology-inputs.js';
import { openLab } from '../syslog-lab.fixture.js';
import { notableEvents } from './notable-events.js';
import { tellOntology } from './tell-ontology.js';

const AT = '2026-01-02T03:04:05.000Z';
const kept = (record: object, eventType: string | null = null) => ({
  ...{ raw: JSON.stringify({ Appname: 'store', Hostname: 'root-1', ...record }), eventType, attributes: {} },
});

test.each([
  [
    'one outage, however it is listed',
    [kept({ Message: 'Devices offline: b, a' }), kept({ Message: 'devices OFFLINE: a,b,' })],
    [{ severity: 'critical', payload: { devices: ['a', 'b'] }, eventType: 'interface.link_down', observedAt: AT }],
  ],
  ['a single device', [kept({ Message: 'Devices offline: a' })], [{ severity: 'warn' }]],
  [
    'an update',
    [kept({ Appname: 'AutoUpdateService', Message: 'New', Timestamp: '2026-01-02T03:04:05+08:00' })],
    [{ eventType: 'snapshot.config_drift', severity: 'info', observedAt: '2026-01-01T19:04:05.000Z' }],
  ],
  [
    'a severe event',
    [kept({ Message: 'Lost', Severity: 2 }, 'disk.lost')],
    [{ eventType: 'disk.lost', severity: 'warn' }],
  ],
  [
    'what a switch says, at its own time',
    [kept({ Appname: 'syslogd', Message: '[sw-9] [2026-01-02T04:04:05+01:00] Fan lost', Severity: 2, Timestamp: 'x' })],
    [{ hostname: 'sw-9', observedAt: AT }],
  ],
  [
    'times that name no year, or one before all networks, by that of the collection',
    ['Dec 31 23:59:58', '0001-01-01T00:00:00Z'].map((Timestamp, at) =>
      kept({ Message: `Lost ${at}`, Severity: 2, Timestamp }),
    ),
    [{ observedAt: AT }, { observedAt: AT }],
  ],
  [
    'nothing else',
    [kept({ Message: 'Fine', Severity: 5 }), kept({ Appname: 'devicePolling', Message: 'x', Severity: 1 })],
    [],
  ],
  [
    'no more than fits',
    [kept({ Message: 'x'.repeat(2_000), Severity: 1 })],
    [{ summary: expect.stringMatching(/^.{1000}$/) }],
  ],
])('agents hear of %s', (_, evidence, expected) => {
  expect(notableEvents(evidence, AT)).toMatchObject(expected);
});

test('what comes again with the next batch is noted once, and what happens again anew', async () => {
  const { ontology } = openLab();
  const lost = (Timestamp: string) => kept({ Message: 'Lost', Severity: 2, Timestamp });
  const days = ['2026-01-01T00:00:00Z', '2026-01-02T00:00:00Z'].map(lost);
  for (const batch of [days.slice(0, 1), days, days])
    await tellOntology(ontology, 'vopra:a1', notableEvents(batch, AT));
  const around = await ontology.invoke(
    'ontology.traverse',
    OntologyTraverseInputSchema.parse({ startEntityId: 'site:a1' }),
  );
  expect(around.observations.map(({ observedAt }) => observedAt.slice(0, 10))).toEqual(['2026-01-02', '2026-01-01']);
});

test('an event is noted at its device or at the site, and one that is refused ends nothing', async () => {
  const { ontology } = openLab();
  const device = {
    id: 'device:sw-1',
    kind: 'device',
    name: 'sw-1',
    aliases: [{ namespace: 'hostname', value: 'sw-1' }],
  };
  await ontology.invoke('ontology.upsert', OntologyUpsertInputSchema.parse({ entities: [device] }));
  const event = notableEvents([kept({ Message: 'Lost', Severity: 2 })], AT)[0];
  if (!event) throw new Error('Nothing was notable.');
  const events = [{ ...event, eventType: 'Not A Type' }, { ...event, hostname: 'sw-1' }, event];
  await tellOntology(ontology, `vopra:${'a1'.repeat(16)}`, events);
  await tellOntology(ontology, `vopra:${'a1'.repeat(16)}`, []);

  const countAt = async (startEntityId: string) => {
    const around = await ontology.invoke('ontology.traverse', OntologyTraverseInputSchema.parse({ startEntityId }));
    return around.observations.length;
  };
  expect([await countAt('site:a1a1a1a1a1a1'), await countAt('device:sw-1')]).toEqual([1, 1]);
  expect(await ontology.connectionSources()).toMatchObject([{ capabilities: ['vopra.manage'] }]);
});
