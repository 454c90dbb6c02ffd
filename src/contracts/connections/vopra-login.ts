import { z } from 'zod';
import { text, trimmedText } from '../text.js';

export const VopraLoginSchema = z.strictObject({
  rootUrl: trimmedText(1, 2_048).regex(/^https?:\/\/\S+$/, 'Use an http:// or https:// root service URL.'),
  account: trimmedText(1, 120),
  /** Not trimmed: blanks are part of a password. */
  password: text(1, 512),
});
export type VopraLoginSchema = z.output<typeof VopraLoginSchema>;
