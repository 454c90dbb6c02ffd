import { useMemo, useState } from 'react';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { Tick } from '../../shared/kit/checkbox.js';
import { classes } from '../../shared/kit/classes.js';
import { Field } from '../../shared/kit/field.js';
import { Select } from '../../shared/kit/select.js';
import { Table } from '../../shared/kit/table.js';
import type { Column } from '../../shared/kit/table-head.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { Store, useStore } from '../../shared/store.js';
import { Panel } from '../panel.js';
import type { PropsOf } from '../props-of.js';
import { useReport } from '../report-host.js';
import { Distribution, type Event, type Severity, severities } from './severities.js';

interface View {
  severity: Severity | 'all';
  /** As a token, since a device can be called "all". */
  device: string;
  /** The ids of events, in the order in which they were ticked; hidden ones stay among them. */
  ticked: ReadonlySet<string>;
}
const initial: View = { severity: 'all', device: 'all', ticked: new Set() };

export function Events({ rows }: PropsOf<'EventTable'>) {
  useUiLocale();
  const { askAboutEvents } = useReport();
  const [store] = useState(() => new Store(initial));
  const { severity, device, ticked } = useStore(store, (state) => state);
  const shown = useMemo(
    () =>
      rows.filter(
        (row) => [row.severity, 'all'].includes(severity) && [JSON.stringify(row.device), 'all'].includes(device),
      ),
    [rows, severity, device],
  );
  const visible = new Set(shown.map(({ id }) => id));
  const selected = [...ticked].filter((id) => visible.has(id));
  const devices = [...new Set(rows.map((row) => row.device))];
  const columns = useMemo(() => columnsFor(store), [store]);

  return (
    <Panel name={t('Report events')} isWide>
      <div className={classes('flex flex-wrap items-end gap-2', shown.length === rows.length && 'print:hidden')}>
        <div className="w-44">
          <Field label={t('Severity')}>
            <Select
              value={severity}
              onChange={(chosen) => store.set({ severity: chosen })}
              choices={[
                { value: 'all', label: t('All severities') },
                ...(Object.keys(severities) as Severity[]).map((value) => ({ value, label: value })),
              ]}
            />
          </Field>
        </div>
        <div className="w-56">
          <Field label={t('Device')}>
            <Select
              value={device}
              onChange={(chosen) => store.set({ device: chosen })}
              choices={[
                { value: 'all', label: t('All devices') },
                ...devices.map((name) => ({ value: JSON.stringify(name), label: name })),
              ]}
            />
          </Field>
        </div>
        <Button size="md" onClick={() => store.set(initial)}>
          {t('Reset filters')}
        </Button>
      </div>
      <p role="status" className="text-xs text-ink-3 tabular-nums">
        {shown.length} {t('of')} {rows.length} {t('events ·')} {selected.length} {t('selected')}
      </p>
      <Distribution rows={shown} />
      <Table
        label={t('Report events')}
        columns={columns}
        rows={shown}
        keyOf={idOf}
        empty={<p className="px-3 py-4 text-ink-2">{t('No events match these filters.')}</p>}
      />
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1 print:hidden">
        <Button look="line" busy={selected.length === 0} onClick={() => askAboutEvents(selected)}>
          {t('Ask about selected events')}
        </Button>
        <p className="min-w-48 flex-1 text-xs text-pretty text-ink-3">
          {t('Filters stay on this device. Asking prepares a message for your review; it does not send automatically.')}
        </p>
      </div>
    </Panel>
  );
}

const idOf = ({ id }: Event) => id;

/** The headings of the columns are the same in every language. */
const columnsFor = (store: Store<View>): Column<Event>[] => [
  { id: 'select', label: 'Select', width: 68, isControl: true, cell: ({ id }) => <EventTick store={store} id={id} /> },
  {
    id: 'time',
    label: 'Time',
    width: 168,
    cell: ({ time }) => <span className="whitespace-nowrap">{time}</span>,
  },
  { id: 'device', label: 'Device', width: 160, cell: ({ device }) => device },
  {
    id: 'severity',
    label: 'Severity',
    width: 108,
    cell: ({ severity }) => (
      <Badge tone={severities[severity].tone} icon={severities[severity].icon}>
        {severity}
      </Badge>
    ),
  },
  { id: 'event', label: 'Event', cell: ({ message }) => <span className="whitespace-pre-line">{message}</span> },
];

function EventTick({ store, id }: { store: Store<View>; id: string }) {
  useUiLocale();
  const isTicked = useStore(store, ({ ticked }) => ticked.has(id));
  const tick = (checked: boolean) => {
    const ticked = new Set(store.state.ticked);
    if (checked) ticked.add(id);
    else ticked.delete(id);
    store.set({ ticked });
  };
  return <Tick label={t('Select event {v0}', { v0: id })} checked={isTicked} onChange={tick} />;
}
