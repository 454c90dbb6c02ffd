import { useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { Panel } from '../panel.js';
import type { PropsOf } from '../props-of.js';
import { useReport, useTable } from '../report-host.js';

export function TableActions({ table }: PropsOf<'ActionBar'>) {
  const { askAboutRows } = useReport();
  const model = useTable(table);
  const { rows, selected } = useStore(model, (state) => state);
  const [copied, setCopied] = useState<boolean>();
  const copy = async () => {
    setCopied(undefined);
    const text = JSON.stringify(rows, null, 2);
    setCopied(
      await navigator.clipboard.writeText(text).then(
        () => true,
        () => false,
      ),
    );
  };
  return (
    <Panel name={t('{v0} actions', { v0: model.table.label })} isControl>
      <div className="flex flex-wrap items-center gap-2">
        <Button look="line" busy={selected.length === 0} onClick={() => askAboutRows(selected, table)}>
          {t('Ask about selected rows')}
        </Button>
        <Button look="line" busy={selected.length === 0} onClick={() => model.clearSelection()}>
          {t('Clear selection')}
        </Button>
        <Button look="line" busy={rows.length === 0} onClick={copy}>
          {t('Copy filtered rows')}
        </Button>
        <p role="status" className="text-ink-2">
          {copied !== undefined &&
            (copied ? t('Filtered rows copied.') : t('Could not copy. Select the table text to copy manually.'))}
        </p>
      </div>
      <p className="text-xs text-pretty text-ink-3">
        {t('Selection spans pages; only rows matching current filters are included. Asking prepares a draft.')}
      </p>
    </Panel>
  );
}
