import { z } from 'zod';
import { text, trimmedText } from '../text.js';

export const MAX_CHAT_IMAGES = 4;
export const MAX_CHAT_IMAGE_BYTES = 5 * 1024 * 1024;
export const CHAT_IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const;
export const MAX_CHAT_FILES = 4;
export const MAX_CHAT_FILE_BYTES = 4 * 1024 * 1024;

/** The size follows from the length of the text, so that megabytes need not be decoded to know it. */
const decodedBytes = (base64: string): number =>
  (base64.length / 4) * 3 - (base64.endsWith('==') ? 2 : base64.endsWith('=') ? 1 : 0);

const base64 = (maxBytes: number, invalid: string, tooLarge: string) =>
  z
    .string()
    .min(4, invalid)
    .max(4 * Math.ceil(maxBytes / 3), { error: tooLarge, abort: true })
    .regex(/^[A-Za-z0-9+/]+={0,2}$/, invalid)
    .refine((data) => data.length % 4 === 0, invalid)
    .refine((data) => decodedBytes(data) <= maxBytes, tooLarge);

const beginsAs: Record<(typeof CHAT_IMAGE_TYPES)[number], (start: string) => boolean> = {
  'image/png': (start) => start.startsWith('\x89PNG\r\n\x1a\n'),
  'image/jpeg': (start) => start.startsWith('\xff\xd8\xff'),
  'image/gif': (start) => start.startsWith('GIF87a') || start.startsWith('GIF89a'),
  'image/webp': (start) => start.startsWith('RIFF') && start.startsWith('WEBP', 8),
};

function matchesType({ mimeType, data }: { mimeType: (typeof CHAT_IMAGE_TYPES)[number]; data: string }): boolean {
  try {
    return beginsAs[mimeType](atob(data.slice(0, 16)));
  } catch {
    return false; // not Base64
  }
}

export const ChatImageSchema = z
  .strictObject({
    name: text(1, 255),
    mimeType: z.enum(CHAT_IMAGE_TYPES),
    data: base64(MAX_CHAT_IMAGE_BYTES, 'Invalid image base64', 'Image exceeds 5 MiB'),
  })
  .refine(matchesType, 'Image content does not match its format');
export type ChatImageSchema = z.output<typeof ChatImageSchema>;

export const ChatImagesSchema = z.array(ChatImageSchema).max(MAX_CHAT_IMAGES);
export type ChatImagesSchema = z.output<typeof ChatImagesSchema>;

export const imageDataUrl = ({ mimeType, data }: ChatImageSchema): string => `data:${mimeType};base64,${data}`;

export const ChatFileSchema = z.strictObject({
  // The file is stored under this name, so it must be one on every system.
  name: trimmedText(1, 255)
    .regex(/^(?!\.{1,2}$)[^/\\:]*$/, 'Invalid file name')
    .regex(/^[ -\uffff]*$/, 'Invalid file name'),
  mimeType: trimmedText(0, 120).default('application/octet-stream'),
  data: base64(MAX_CHAT_FILE_BYTES, 'Invalid file base64', 'File exceeds 4 MiB'),
});
export type ChatFileSchema = z.output<typeof ChatFileSchema>;

export const ChatFilesSchema = z.array(ChatFileSchema).max(MAX_CHAT_FILES);
export type ChatFilesSchema = z.output<typeof ChatFilesSchema>;
