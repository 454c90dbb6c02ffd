import { isOfficePath, type OutputAttributionSchema } from '../../../contracts/outputs/output-result.js';
import { ask, type Bridge } from '../../shared/bridge.js';

export const OFFICE_MIME = 'application/x-office';

/** A file as it was read, all of one version. */
export interface Preview {
  readonly path: string;
  readonly sha256: string;
  readonly mime: string;
  readonly text: string;
  /** Of a picture, in place of the text. */
  readonly bytes: Blob | undefined;
  /** Who published it: null when nobody knows, absent when nobody was asked. */
  readonly attribution?: OutputAttributionSchema | null | undefined;
}

/** A drawing is a text, and one that could hold a program. */
const isPicture = (mime: string): boolean => mime.startsWith('image/') && mime !== 'image/svg+xml';

/** Reads a file, or only its first bytes when it is still what was read last. */
export async function readPreview(api: Bridge, path: string, signal: AbortSignal, last?: Preview): Promise<Preview> {
  if (isOfficePath(path)) {
    const { sha256 } = await ask(api, 'output.stat', { path });
    return last?.sha256 === sha256 ? last : { path, sha256, mime: OFFICE_MIME, text: '', bytes: undefined };
  }
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  for (let place: { offset: number; cursor?: string } = { offset: 0 }; ; ) {
    const { sha256, mime, base64, complete, nextOffset, cursor, attribution } = await ask(api, 'output.preview', {
      path,
      ...place,
    });
    signal.throwIfAborted();
    if (last?.sha256 === sha256) {
      const isSame = JSON.stringify(last.attribution) === JSON.stringify(attribution);
      return isSame ? last : { ...last, attribution };
    }
    chunks.push(Uint8Array.from(atob(base64), (character) => character.charCodeAt(0)));
    if (complete || nextOffset === null) {
      const bytes = new Blob(chunks, { type: mime });
      const content = isPicture(mime) ? { text: '', bytes } : { text: await bytes.text(), bytes: undefined };
      return { path, sha256, mime, ...content, attribution };
    }
    place = { offset: nextOffset, cursor };
  }
}
