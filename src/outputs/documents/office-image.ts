import type { OfficeImage } from '../../contracts/outputs/office-document.js';

const beginnings = { png: '89504e470d0a1a0a', jpg: 'ffd8ff' } as const;

export function decodeOfficeImage({ format, base64 }: Pick<OfficeImage, 'format' | 'base64'>): Buffer {
  const bytes = Buffer.from(base64, 'base64');
  if (bytes.toString('hex', 0, 8).startsWith(beginnings[format])) return bytes;
  throw new Error('Image bytes do not match the declared PNG/JPEG format.');
}
