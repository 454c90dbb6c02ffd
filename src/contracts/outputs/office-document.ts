import { z } from 'zod';
import { text } from '../text.js';

const xmlText = (min: number, max: number) =>
  text(min, max).regex(
    /^[\t\n\r -\uFFFD]*$/,
    'Text contains characters that cannot be represented in an Office XML document.',
  );

const singleLine = (min: number, max: number, message: string) => xmlText(min, max).regex(/^[^\r\n]*$/, message);

const image = z.strictObject({
  format: z.enum(['png', 'jpg']),
  base64: text(4, 24_000)
    .regex(/^(?:[A-Za-z0-9+/]{4})*(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?$/, 'Use standard base64 without blanks.')
    .describe('The bytes of the PNG or JPEG file itself, never a web address.'),
  width: z.int().min(16).max(600).describe('In pixels, as it is shown. Keep the ratio of the picture.'),
  height: z.int().min(16).max(800),
  alt: xmlText(1, 500).describe('What a reader learns who cannot see the picture.'),
});
export type OfficeImage = z.output<typeof image>;

const sameLength = (rows: readonly (readonly unknown[])[], headers: readonly unknown[]): boolean =>
  rows.every((row) => row.length === headers.length);

export const DocxDocumentSchema = z.strictObject({
  format: z.literal('docx'),
  title: xmlText(1, 200),
  blocks: z
    .array(
      z.discriminatedUnion('type', [
        z.strictObject({ type: z.literal('paragraph'), text: xmlText(0, 8_000) }),
        z.strictObject({ type: z.literal('heading'), level: z.int().min(1).max(3), text: xmlText(1, 8_000) }),
        z
          .strictObject({
            type: z.literal('table'),
            headers: z.array(xmlText(0, 1_000)).min(1).max(8),
            rows: z
              .array(z.array(xmlText(0, 2_000)).min(1).max(8))
              .min(1)
              .max(100),
          })
          .refine(
            ({ rows, headers }) => sameLength(rows, headers),
            'Every row must have the same number of cells as headers.',
          ),
        image.extend({ type: z.literal('image'), caption: xmlText(0, 1_000).optional() }),
      ]),
    )
    .min(1)
    .max(200),
});
export type DocxDocumentSchema = z.output<typeof DocxDocumentSchema>;

const slide = {
  title: singleLine(1, 40, 'Use a single-line slide title.'),
  notes: xmlText(0, 1_000).optional().describe('Speaker notes.'),
};
const plain = (min: number, max: number) => singleLine(min, max, 'Use text without line breaks.');
const cell = singleLine(0, 20, 'Use short cells without line breaks.');

const SlideSchema = z.discriminatedUnion('layout', [
  z.strictObject({
    layout: z.literal('title'),
    ...slide,
    subtitle: singleLine(0, 100, 'Use a subtitle without line breaks.').optional(),
  }),
  z.strictObject({
    layout: z.literal('text'),
    ...slide,
    paragraphs: z
      .array(singleLine(1, 80, 'Use separate paragraphs instead of line breaks.'))
      .min(1)
      .max(4),
  }),
  z.strictObject({
    layout: z.literal('metrics'),
    ...slide,
    items: z
      .array(z.strictObject({ label: plain(1, 20), value: plain(1, 16), detail: plain(1, 40).optional() }))
      .min(2)
      .max(4),
    summary: plain(1, 80).optional(),
  }),
  z.strictObject({
    layout: z.literal('columns'),
    ...slide,
    columns: z
      .array(z.strictObject({ heading: plain(1, 24), items: z.array(plain(1, 40)).min(1).max(4) }))
      .min(2)
      .max(3),
  }),
  z
    .strictObject({
      layout: z.literal('table'),
      ...slide,
      headers: z.array(cell).min(1).max(4),
      rows: z.array(z.array(cell).min(1).max(4)).min(1).max(5),
    })
    .refine(({ rows, headers }) => sameLength(rows, headers), 'Every slide table row must match the headers.'),
  z.strictObject({
    layout: z.literal('image'),
    ...slide,
    image,
    caption: singleLine(0, 100, 'Use a caption without line breaks.').optional(),
  }),
]);
export type SlideSchema = z.output<typeof SlideSchema>;

export const PptxDocumentSchema = z.strictObject({
  format: z.literal('pptx'),
  title: xmlText(1, 200).describe('Also the footer of every slide.'),
  slides: z.array(SlideSchema).min(1).max(30),
});
export type PptxDocumentSchema = z.output<typeof PptxDocumentSchema>;

/** From this a Word document or a PowerPoint deck is made. */
export const OfficeDocumentSchema = z.discriminatedUnion('format', [DocxDocumentSchema, PptxDocumentSchema]);
export type OfficeDocumentSchema = z.output<typeof OfficeDocumentSchema>;
