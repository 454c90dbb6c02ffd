import { z } from 'zod';
import { text } from '../../text.js';
import { chartProps } from './chart.js';
import { diagramProps } from './diagram.js';
import { imageProps } from './image.js';
import {
  accordionProps,
  badgeListProps,
  checklistProps,
  eventTableProps,
  keyValueListProps,
  timelineProps,
} from './lists.js';
import { locationMapProps } from './location-map.js';
import { actionBarProps, dataTableProps, filterProps } from './table.js';
import { calloutProps, evidenceProps, metricProps, textProps } from './texts.js';
import { label } from './values.js';

const stackProps = z.strictObject({
  direction: z.enum(['vertical', 'horizontal', 'grid']).optional(),
  columns: z.int().min(1).max(4).optional(),
});
const reportCardProps = z.strictObject({ title: label, description: text(0, 2_000).optional() });

/** What each type of element shows. */
export const reportProps = {
  Image: imageProps,
  LocationMap: locationMapProps,
  NetworkTopology: diagramProps,
  FlowDiagram: diagramProps,
  Stack: stackProps,
  Text: textProps,
  Metric: metricProps,
  ReportCard: reportCardProps,
  DataTable: dataTableProps,
  Filter: filterProps,
  Chart: chartProps,
  Evidence: evidenceProps,
  ActionBar: actionBarProps,
  EventTable: eventTableProps,
  Callout: calloutProps,
  KeyValueList: keyValueListProps,
  Timeline: timelineProps,
  Checklist: checklistProps,
  Accordion: accordionProps,
  BadgeList: badgeListProps,
} as const;
export type ElementType = keyof typeof reportProps;

/** Names an element. Other elements refer to it. */
export const elementKey = text(1, 80);

const noChildren = z.array(z.string()).max(0, 'Only Stack and ReportCard have children.').default([]);
export const leaf = <Type extends ElementType>(type: Type) =>
  z.strictObject({ type: z.literal(type), props: reportProps[type], children: noChildren });

const children = z.array(text(0, 80)).max(60);

export const element = z.discriminatedUnion('type', [
  leaf('Image'),
  leaf('LocationMap'),
  leaf('NetworkTopology'),
  leaf('FlowDiagram'),
  z.strictObject({ type: z.literal('Stack'), props: stackProps.default({}), children }),
  leaf('Text'),
  leaf('Metric'),
  z.strictObject({ type: z.literal('ReportCard'), props: reportCardProps, children }),
  leaf('DataTable'),
  leaf('Filter'),
  leaf('Chart'),
  leaf('Evidence'),
  leaf('ActionBar'),
  leaf('EventTable'),
  leaf('Callout'),
  leaf('KeyValueList'),
  leaf('Timeline'),
  leaf('Checklist'),
  leaf('Accordion'),
  leaf('BadgeList'),
]);
export type ReportElement = z.output<typeof element>;
