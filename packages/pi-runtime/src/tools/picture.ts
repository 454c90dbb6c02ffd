import type { ToolResult } from '../types.js';
import { imageSize } from './images.js';

/** Providers refuse larger pictures, and then every later request of a conversation that holds one. */
const MAX_BYTES = 3_750_000;
const MAX_SIDE = 8000;

/** Takes a picture in pieces and shows it to the model. */
export class Picture {
  private readonly pieces: Uint8Array[] = [];
  private size = 0;

  constructor(private readonly type: string) {}

  /** False when it is too large already. */
  add(piece: Uint8Array): boolean {
    this.pieces.push(piece);
    this.size += piece.length;
    return this.size <= MAX_BYTES;
  }

  result(): ToolResult {
    if (this.size > MAX_BYTES)
      throw new Error('The picture is larger than 3.75 MB. Make a smaller copy and read that.');
    const bytes = Buffer.concat(this.pieces);
    const { width, height } = imageSize(bytes, this.type) ?? { width: 0, height: 0 };
    if (!width || !height) throw new Error('The picture is damaged.');
    if (Math.max(width, height) > MAX_SIDE) {
      throw new Error(
        `The picture has ${width} × ${height} pixels; the most is ${MAX_SIDE} a side. Make a smaller copy, or cut it.`,
      );
    }
    return {
      content: [
        { type: 'text', text: `[Picture, ${this.type}, ${width} × ${height} pixels]` },
        { type: 'image', data: bytes.toString('base64'), mimeType: this.type },
      ],
    };
  }
}
