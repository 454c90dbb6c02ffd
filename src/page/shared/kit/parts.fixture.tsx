import { Ellipsis, Pencil, Trash2, Wrench } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { setUiLanguage } from '../language/locale.js';
import { useAct } from '../use-act.js';
import { Button } from './button.js';
import { Tick } from './checkbox.js';
import { Confirm } from './confirm.js';
import { Field, TextField } from './field.js';
import { Form } from './form.js';
import { IconButton } from './icon-button.js';
import { Menu } from './menu.js';
import { NumberField } from './number-field.js';
import { sortRows } from './sort.js';
import { Table } from './table.js';
import { TooltipProvider } from './tooltip.js';

/** What a test does to the page, and what it finds there. */
declare global {
  var remove: (id: string) => void;
  var finish: (error?: string) => void;
}

interface Item {
  id: string;
  size: number;
}
const items: Item[] = Array.from({ length: 1_000 }, (_, n) => ({ id: `Item ${n}`, size: (n * 7) % 1_000 }));
const idOf = ({ id }: Item) => id;
const sizeOf = ({ size }: Item) => size;

function Rows() {
  const [all, setAll] = useState(items);
  const [opened, setOpened] = useState('');
  const [removing, setRemoving] = useState<string>();
  const drop = (id?: string) => setAll((last) => last.filter((item) => item.id !== id));
  const [{ by, descending }, setOrder] = useState({ by: '', descending: false });
  const rows = useMemo(() => (by ? sortRows(all, sizeOf, descending) : all), [all, by, descending]);
  const choose = (column: string) => setOrder({ by: column, descending: column === by && !descending });
  globalThis.remove = drop;
  const [columns] = useState(() => [
    {
      id: 'name',
      label: 'Name',
      cell: ({ id, size }: Item) => (
        <div style={{ height: 20 + (size % 3) * 20 }}>
          <Tick label={`Select ${id}`} onChange={() => {}} /> {id}
        </div>
      ),
    },
    { id: 'size', label: 'Size', width: 100, sorts: true, cell: ({ size }: Item) => size },
    {
      id: 'actions',
      label: 'Actions',
      width: 200,
      cell: ({ id, size }: Item) => (
        <>
          {size % 2 === 0 && <Button>Run</Button>} <Button onClick={() => setRemoving(id)}>Delete</Button>
        </>
      ),
    },
  ]);
  return (
    <div className="flex h-dvh flex-col">
      <p role="status">{opened}</p>
      <Table
        label="Items"
        columns={columns}
        rows={rows}
        keyOf={idOf}
        sort={{ by, descending, choose }}
        onOpen={({ id }) => setOpened(`open ${id}`)}
      />
      <Button>After</Button>
      {removing && (
        <Confirm
          title="Delete it?"
          act="Delete item"
          acting="Deleting…"
          onConfirm={async () => drop(removing)}
          onClose={() => setRemoving(undefined)}
        >
          {removing}
        </Confirm>
      )}
    </div>
  );
}

function Account() {
  const [host, setHost] = useState('');
  const [port, setPort] = useState(Number.NaN);
  const { busy, notice, act } = useAct();
  return (
    <Form
      check={() => ({ host: host.includes(' ') && 'No blanks.' })}
      onSubmit={() => act('saving', () => new Promise<string>((resolve) => setTimeout(resolve, 100, 'Saved.')))}
    >
      <Field name="host" label="Host" hint="Without the port.">
        <TextField required disabled={!!busy} value={host} onChange={({ target }) => setHost(target.value)} />
      </Field>
      <Field label="Port">
        <NumberField required min={1} max={65_535} disabled={!!busy} value={port} onChange={setPort} />
      </Field>
      <Button type="submit" busy={busy}>
        Save
      </Button>
      <p role="status">{notice}</p>
    </Form>
  );
}

function Removal() {
  const [removing, setRemoving] = useState(false);
  const remove = { label: 'Delete', icon: Trash2, danger: true, run: () => setRemoving(true) };
  const manage = { label: 'Manage', icon: Wrench, groups: [[remove]] };
  const edit = { label: 'Edit', icon: Pencil, run: () => {} };
  return (
    <>
      <Menu trigger={<IconButton icon={Ellipsis} label="More" />} groups={[[edit], [manage]]} />
      {removing && (
        <Confirm
          title="Delete schedule?"
          act="Delete schedule"
          acting="Deleting…"
          onClose={() => setRemoving(false)}
          onConfirm={() =>
            new Promise((resolve, reject) => {
              globalThis.finish = (error) => (error ? reject(new Error(error)) : resolve());
            })
          }
        >
          Active work will stop.
        </Confirm>
      )}
    </>
  );
}

const scenes: Readonly<Record<string, ReactNode>> = {
  '#rows': <Rows />,
  '#account': <Account />,
  '#removal': <Removal />,
};
void setUiLanguage('en');
const root = document.getElementById('root');
if (root) createRoot(root).render(<TooltipProvider>{scenes[location.hash]}</TooltipProvider>);
