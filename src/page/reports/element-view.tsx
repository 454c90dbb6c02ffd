import { Component, type ReactNode, Suspense } from 'react';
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

type Views = {
  readonly [Type in ElementType]: (props: PropsOf<Type>, children: ReactNode) => ReactNode;
};

const LocationMap = lazily(async () => (await import('./map/location-map.js')).LocationMap);
const OwnImage = (props: PropsOf<'Image'>) => <ReportImage api={useReport().api} {...props} />;

/** The only views that a document can choose. */
const views: Views = {
  Image: (props) => <OwnImage {...props} />,
  LocationMap: (props) => <LocationMap {...props} />,
  NetworkTopology: (graph) => <Diagram graph={graph} isNetwork />,
  FlowDiagram: (graph) => <Diagram graph={graph} />,
  Stack: (props, children) => <Stack {...props}>{children}</Stack>,
  Text: (props) => <Text {...props} />,
  Metric: (props) => <Metric {...props} />,
  ReportCard: (props, children) => <ReportCard {...props}>{children}</ReportCard>,
  DataTable: ({ id }) => <GenericTable id={id} />,
  Filter: (props) => <TableFilter {...props} />,
  Chart: (chart) => <TableChart chart={chart} />,
  Evidence: (props) => <Evidence {...props} />,
  ActionBar: (props) => <TableActions {...props} />,
  EventTable: (props) => <Events {...props} />,
  Callout: (props) => <Callout {...props} />,
  KeyValueList: (props) => <KeyValueList {...props} />,
  Timeline: (props) => <Timeline {...props} />,
  Checklist: (props) => <Checklist {...props} />,
  Accordion: (props) => <Accordion {...props} />,
  BadgeList: (props) => <BadgeList {...props} />,
};

interface Props {
  spec: UiReportSchema['spec'];
  id: string;
}

/** An element with those below it. */
export function ElementView({ spec, id }: Props) {
  const element = spec.elements[id];
  if (!element) return null;
  const draw = views[element.type] as (props: object, children: ReactNode) => ReactNode;
  const children = element.children.map((child) => <ElementView key={child} spec={spec} id={child} />);
  return (
    <ElementBoundary>
      <Suspense fallback={<div className="h-96 rounded-lg border border-line" />}>
        {draw(element.props, children)}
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
