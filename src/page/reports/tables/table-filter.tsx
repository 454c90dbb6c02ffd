import { memo, useMemo } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Select } from '../../shared/kit/select.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { Panel } from '../panel.js';
import type { PropsOf } from '../props-of.js';
import { useTable } from '../report-host.js';
import { choicesOf, type TableModel } from './table-model.js';

export function TableFilter({ table, fields, search }: PropsOf<'Filter'>) {
  const model = useTable(table);
  const query = useStore(model, (state) => state.query);
  const { label, rows } = model.table;
  const showsAll = useStore(model, (state) => state.rows === rows);
  return (
    <Panel name={t('{v0} filters', { v0: label })} isControl={showsAll}>
      <div className="flex flex-wrap items-end gap-2 [&_label]:line-clamp-2">
        {search && (
          <div className="min-w-48 flex-[2_1_200px]">
            <Field label={`${t('Search')} ${label}`}>
              <TextField type="search" value={query} onChange={({ target }) => model.search(target.value)} />
            </Field>
          </div>
        )}
        {fields.map((field) => (
          <Choice key={field} model={model} field={field} />
        ))}
        <Button size="md" onClick={() => model.reset()}>
          <span className="max-w-60 truncate">
            {t('Reset')} {label}
          </span>
        </Button>
      </div>
    </Panel>
  );
}

/** Stands apart from the search, whose every key it would draw again. */
const Choice = memo(({ model, field }: { model: TableModel; field: string }) => {
  useUiLocale();
  const wanted = useStore(model, ({ filters }) => filters.get(field) ?? '');
  const choices = useMemo(() => choicesOf(model.table, field), [model, field]);
  const column = model.table.columns.find(({ key }) => key === field);
  return (
    <div className="min-w-36 flex-[1_1_144px]">
      <Field label={column?.label ?? field}>
        <Select
          value={wanted}
          onChange={(chosen) => model.filter(field, chosen)}
          choices={[{ value: '', label: t('All') }, ...choices]}
        />
      </Field>
    </div>
  );
});
