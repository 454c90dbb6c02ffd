import { z } from 'zod';
import { text } from '../../text.js';

export const label = text(1, 160);

export const statusEnum = z.enum(['healthy', 'warning', 'critical', 'info', 'neutral', 'unknown']);
export const toneEnum = z.enum(['info', 'success', 'warning', 'critical', 'neutral']);
/** Of a place on a map, and of what a diagram shows. */
export const healthEnum = z.enum(['healthy', 'warning', 'critical', 'unknown']);

/** One value of a table or a list; null where data is missing. */
export const cell = z.union([text(0, 2_000), z.number(), z.boolean(), z.null()], {
  error: 'Use a text of at most 2000 characters, a finite number, true, false or null.',
});
