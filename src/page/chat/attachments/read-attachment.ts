import {
  CHAT_IMAGE_TYPES,
  ChatFileSchema,
  ChatImageSchema,
  MAX_CHAT_FILE_BYTES,
  MAX_CHAT_IMAGE_BYTES,
} from '../../../contracts/executions/attachments.js';

const typesByEnding = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
]);

const imageTypeOf = ({ type, name }: File): string =>
  type || (typesByEnding.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? '');

export const isChatImageFile = (file: File): boolean =>
  (CHAT_IMAGE_TYPES as readonly string[]).includes(imageTypeOf(file));

/** Every error has a message for the user. */
export async function readChatImage(file: File): Promise<ChatImageSchema> {
  if (!isChatImageFile(file)) throw new Error('Use PNG, JPEG, GIF or WebP images.');
  if (!file.size || file.size > MAX_CHAT_IMAGE_BYTES) {
    throw new Error('Each image must be nonempty and no larger than 5 MiB.');
  }
  const data = await readBase64(file, 'Could not read the image. Try selecting it again.');
  const image = ChatImageSchema.safeParse({ name: file.name, mimeType: imageTypeOf(file), data });
  if (!image.success) throw new Error('The image is invalid or does not match its file format.');
  return image.data;
}

/** Takes files of every kind. The name becomes one that can be stored. */
export async function readChatFile(file: File): Promise<ChatFileSchema> {
  if (!file.size || file.size > MAX_CHAT_FILE_BYTES) {
    throw new Error('Each file must be nonempty and no larger than 4 MiB.');
  }
  const data = await readBase64(file, 'Could not read the file. Try selecting it again.');
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is replaced
  const name = file.name.trim().replace(/[\\/:\u0000-\u001f]+/g, '_');
  const read = ChatFileSchema.safeParse({ name, mimeType: file.type || 'application/octet-stream', data });
  if (!read.success) throw new Error('The file is invalid or cannot be uploaded.');
  return read.data;
}

function readBase64(file: File, failure: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
    reader.onerror = () => reject(new Error(failure));
    reader.readAsDataURL(file);
  });
}
