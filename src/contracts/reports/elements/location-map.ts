import { z } from 'zod';
import { hasRepeats } from '../../identifiers.js';
import { text } from '../../text.js';
import { healthEnum, label } from './values.js';

const location = z.strictObject({
  id: text(1, 80),
  label: text(1, 100),
  latitude: z.number().min(-85).max(85),
  longitude: z.number().min(-180).max(180),
  description: text(0, 240).optional(),
  status: healthEnum.optional(),
});

export const locationMapProps = z
  .strictObject({ title: label, locations: z.array(location).min(1).max(150) })
  .refine(({ locations }) => !hasRepeats(locations.map(({ id }) => id)), 'Location IDs must be unique.');
