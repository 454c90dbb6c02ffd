import { z } from 'zod';
import { text } from '../../text.js';

export const label = text(1, 160);

export const statusEnum = z.enum(['healthy', 'warning', 'critical', 'info', 'neutral', 'unknown']);
export const toneEnum = z.enum(['info', 'success', 'warning', 'critical', 'neutral']);
/** The health of a place on a map, or of what a diagram shows. */
export const healthEnum = z.enum(['healthy', 'warning', 'critical', 'unknown']);

const MAX_CELL_CHARS = 2_000;
/** One value of a table or a list; null where data is missing. */
export const cell = z.union([text(0, MAX_CELL_CHARS), z.number(), z.boolean(), z.null()], {
  error: 'Use a text of at most 2000 characters, a finite number, true, false or null.',
});

/** A large report has ten thousand of them: trying each choice in turn would take most of the time that it opens in. */
const { run } = cell._zod;
cell._zod.run = (payload, context) => (isCell(payload.value) ? payload : run(payload, context));

const isCell = (value: unknown): boolean =>
  typeof value === 'string'
    ? value.length <= MAX_CELL_CHARS
    : value === null || typeof value === 'boolean' || Number.isFinite(value);
