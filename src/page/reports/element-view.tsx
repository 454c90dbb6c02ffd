import { Component, type ComponentType, type ReactNode, Suspense } from 'react';
import type { ElementType } from '../../contracts/reports/elements/element.js';
import type { UiReportSchema } from '../../contracts/reports/ui-report.js';
import { ReportImage } from '../shared/images/report-image.js';
import { Notice } from '../shared/kit/notice.js';
import { t } from '../shared/language/translate.js';
import { lazily } from '../shared/screen.js';
import { TableChart } from './charts/table-chart.js';
import { Diagram } from './diagram/diagram.js';
import { Checklist } from './events/checklist.js';
import { Events } from './events/event-table.js';
import type { PropsOf } from './props-of.js';
import { useReport } from './report-host.js';
import { GenericTable } from './tables/generic-table.js';
import { TableActions } from './tables/table-actions.js';
import { TableFilter } from './tables/table-filter.js';
import { ReportCard, Stack } from './texts/layout.js';
import { Callout, Evidence, Text } from './texts/notes.js';
import { Accordion, Timeline } from './texts/sequences.js';
import { BadgeList, KeyValueList, Metric } from './texts/values.js';

type Views = { readonly [Type in ElementType]: ComponentType<PropsOf<Type> & { children?: ReactNode }> };

/** The only views that a document can choose. */
const views: Views = {
  Image: (props) => <ReportImage api={useReport().api} {...props} />,
  LocationMap: lazily(async () => (await import('./map/location-map.js')).LocationMap),
  NetworkTopology: (graph) => <Diagram graph={graph} isNetwork />,
  FlowDiagram: (graph) => <Diagram graph={graph} />,
  Stack,
  Text,
  Metric,
  ReportCard,
  DataTable: ({ id }) => <GenericTable id={id} />,
  Filter: TableFilter,
  Chart: TableChart,
  Evidence,
  ActionBar: TableActions,
  EventTable: Events,
  Callout,
  KeyValueList,
  Timeline,
  Checklist,
  Accordion,
  BadgeList,
};

interface Props {
  spec: UiReportSchema['spec'];
  id: string;
}

/** An element with those below it. */
export function ElementView({ spec, id }: Props) {
  const element = spec.elements[id];
  if (!element) return null;
  const View = views[element.type] as ComponentType<{ children?: ReactNode }>;
  return (
    <ElementBoundary>
      <Suspense fallback={<div className="h-96 rounded-lg border border-line" />}>
        <View {...element.props}>
          {element.children.map((child) => (
            <ElementView key={child} spec={spec} id={child} />
          ))}
        </View>
      </Suspense>
    </ElementBoundary>
  );
}

/** An element that fails takes nothing else of the report with it. */
class ElementBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return <Notice tone="bad">{t('This part of the report could not be shown.')}</Notice>;
  }
}
