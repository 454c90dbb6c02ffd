import { z } from 'zod';
import { DigestSchema } from '../../identifiers.js';
import { text, trimmedText } from '../../text.js';
import { webLink } from '../../web-link.js';
import { label } from './values.js';

export const imageHttpsUrl = text(0, 4_096).refine((value) => {
  const link = webLink(value);
  return link?.startsWith('https:') && !/\.(svg|gif|avif|bmp|ico)$/i.test(new URL(link).pathname);
}, 'Use an absolute HTTPS raster image URL without credentials (PNG, JPEG or WebP).');

/** Keeps plainly wrong paths out of documents. The output folder looks more closely when the file is read. */
export const imageOutputPath = text(1, 1_024).refine((path) => {
  const segments = path.split('/');
  const isReserved = segments[0] === 'deleted' || segments[0] === '.ruravo';
  const isPlain = (segment: string) => !['', '.', '..'].includes(segment) && !/[\\:]/.test(segment);
  return !isReserved && segments.every(isPlain) && ![...path].some((character) => character < ' ');
}, 'Use a confined Output-relative path.');

export const imageSource = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('remote'), url: imageHttpsUrl }),
  z.strictObject({ kind: z.literal('output'), path: imageOutputPath, sha256: DigestSchema }),
]);

const credit = z.strictObject({
  label,
  url: text(0, 4_096)
    .refine((value) => webLink(value) !== undefined, 'Use an absolute HTTP or HTTPS address without credentials.')
    .optional(),
});

export const imageProps = z
  .strictObject({
    source: imageSource,
    alt: trimmedText(1, 500),
    caption: text(0, 1_000).optional(),
    size: z.enum(['thumbnail', 'compact', 'standard', 'wide']).default('standard'),
    fit: z.enum(['contain', 'cover']).default('contain'),
    aspectRatio: z.enum(['auto', '1:1', '4:3', '16:9', '3:4']).default('auto'),
    attribution: credit.optional(),
  })
  .refine(({ fit, aspectRatio }) => fit !== 'cover' || aspectRatio !== 'auto', {
    error: 'cover requires an explicit aspectRatio.',
  });
