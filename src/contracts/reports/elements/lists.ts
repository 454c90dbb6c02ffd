import { z } from 'zod';
import { text } from '../../text.js';
import { cell, label, statusEnum, toneEnum } from './values.js';

const title = label.optional();
const id = text(1, 80).optional();

const event = z.strictObject({
  id: text(1, 80),
  time: text(0, 50),
  device: label,
  severity: z.enum(['critical', 'error', 'warning', 'info']),
  message: text(0, 2_000),
});
export const eventTableProps = z.strictObject({ rows: z.array(event).max(200) });

const pair = z.strictObject({
  label,
  value: cell,
  status: statusEnum.optional(),
  note: text(0, 500).optional(),
});
export const keyValueListProps = z.strictObject({
  title,
  columns: z.int().min(1).max(3).default(2),
  items: z.array(pair).min(1).max(60),
});

const moment = z.strictObject({
  id,
  time: text(1, 120),
  title: label,
  description: text(0, 2_000).optional(),
  status: z.enum(['healthy', 'warning', 'critical', 'info', 'neutral', 'superseded', 'current']).optional(),
  badge: text(0, 80).optional(),
});
export const timelineProps = z.strictObject({ title, items: z.array(moment).min(1).max(100) });

const task = z.strictObject({
  id,
  label: text(1, 500),
  checked: z.boolean().default(false),
  status: z.enum(['done', 'pending', 'blocked', 'warning', 'optional']).optional(),
  detail: text(0, 1_000).optional(),
});
export const checklistProps = z.strictObject({
  title,
  description: text(0, 1_000).optional(),
  items: z.array(task).min(1).max(100),
});

const section = z.strictObject({
  id,
  title: label,
  subtitle: text(0, 240).optional(),
  badge: text(0, 80).optional(),
  content: text(1, 4_000),
  defaultOpen: z.boolean().default(false),
});
export const accordionProps = z.strictObject({ title, items: z.array(section).min(1).max(50) });

const badge = z.strictObject({
  label: text(1, 120),
  tone: toneEnum.default('neutral'),
  detail: text(0, 240).optional(),
});
export const badgeListProps = z.strictObject({ title, items: z.array(badge).min(1).max(60) });
