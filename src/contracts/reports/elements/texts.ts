import { z } from 'zod';
import { text } from '../../text.js';
import { label, statusEnum, toneEnum } from './values.js';

const title = label.optional();

export const textProps = z.strictObject({ text: text(0, 4_000) });

export const metricProps = z.strictObject({
  label,
  value: z.union([z.number(), label], { error: 'Use a finite number or a text of 1 to 160 characters.' }),
  unit: text(0, 30).optional(),
  change: text(0, 80).optional(),
  status: statusEnum.optional(),
});

export const evidenceProps = z.strictObject({
  label,
  reference: text(1, 2_000),
  observedAt: text(0, 80).optional(),
  note: text(0, 2_000).optional(),
});

export const calloutProps = z.strictObject({ title, text: text(1, 4_000), tone: toneEnum.default('info') });
