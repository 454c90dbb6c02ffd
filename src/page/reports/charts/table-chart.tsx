import { useDeferredValue, useMemo } from 'react';
import { isLegacyChart } from '../../../contracts/reports/elements/chart.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { Panel } from '../panel.js';
import { useTable } from '../report-host.js';
import { AnalyticalChart } from './analytical-chart.js';
import { type Chart, chartRowsInOrder } from './chart-rows.js';
import { SummaryChart } from './summary-chart.js';

export function TableChart({ chart }: { chart: Chart }) {
  useUiLocale();
  const filtered = useStore(useTable(chart.table), ({ rows }) => rows);
  const current = useDeferredValue(filtered); // the search goes on while a large drawing is made
  const rows = useMemo(() => chartRowsInOrder(current, chart.category), [current, chart.category]);
  const Drawing = isLegacyChart(chart) ? SummaryChart : AnalyticalChart;
  return (
    <Panel name={chart.title} title={chart.title} isFigure>
      {rows.length === 0 ? (
        <p className="py-4 text-ink-2">{t('No data matches these filters.')}</p>
      ) : (
        <Drawing chart={chart} rows={rows} />
      )}
    </Panel>
  );
}
