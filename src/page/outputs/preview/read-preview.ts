import { isOfficePath, type OutputAttributionSchema } from '../../../contracts/outputs/output-result.js';
import { isUiReport } from '../../../contracts/reports/ui-report.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { sideBySide } from '../../shared/side-by-side.js';

export const OFFICE_MIME = 'application/x-office';
const LANES = 8;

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

/** Of a document that only its own application can show. */
export const officePreview = (path: string, sha256 = ''): Preview => ({
  path,
  sha256,
  mime: OFFICE_MIME,
  text: '',
  bytes: undefined,
});

/** A drawing is a text, and one that could hold a program. */
const isPicture = (mime: string): boolean => mime.startsWith('image/') && mime !== 'image/svg+xml';

interface Options {
  /** What was read last. As long as that is still the file, only its first bytes are read. */
  last?: Preview | undefined;
  /** A window of its own shows the file: the host follows a report from its beginning to its end, to learn its pictures. */
  isAlone?: boolean;
}

export async function readPreview(
  api: Bridge,
  path: string,
  signal: AbortSignal,
  { last, isAlone }: Options = {},
): Promise<Preview> {
  if (isOfficePath(path)) {
    const { sha256 } = await ask(api, 'output.stat', { path });
    return last?.sha256 === sha256 ? last : officePreview(path, sha256);
  }
  const read = async (place: { offset: number; cursor?: string }) => {
    const reply = await ask(api, 'output.preview', { path, ...place });
    signal.throwIfAborted();
    return { ...reply, bytes: Uint8Array.from(atob(reply.base64), (character) => character.charCodeAt(0)) };
  };
  const first = await read({ offset: 0 });
  const { sha256, mime, totalBytes, cursor, attribution } = first;
  if (last?.sha256 === sha256) {
    const isSame = JSON.stringify(last.attribution) === JSON.stringify(attribution);
    return isSame ? last : { ...last, attribution };
  }
  const offsets: number[] = [];
  for (let offset = first.nextOffset; offset !== null && offset < totalBytes; offset += first.bytes.length) {
    offsets.push(offset);
  }
  const lanes = isAlone && isUiReport(path) ? 1 : LANES;
  const rest = await sideBySide(offsets, async (offset) => (await read({ offset, cursor })).bytes, lanes);
  const content = new Blob([first.bytes, ...rest], { type: mime });
  const shown = isPicture(mime) ? { text: '', bytes: content } : { text: await content.text(), bytes: undefined };
  return { path, sha256, mime, ...shown, attribution };
}
