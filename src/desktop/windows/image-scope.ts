import { OutputPreviewResultSchema } from '../../contracts/outputs/output-reading.js';
import { MAX_SAVED_UI_REPORT_CHARS, parseUiReport } from '../../contracts/reports/ui-report.js';

/** A character takes four bytes at most. */
const MAX_REPORT_BYTES = 4 * MAX_SAVED_UI_REPORT_CHARS;

/** Which images a preview window may show beside its own file: those that its report names, as they were then. */
export class ReportImageScope {
  #chunks: Buffer[] = [];
  /** Where the next chunk has to begin, and of what. */
  #next: { offset: number; cursor?: string; sha256?: string } = { offset: 0 };
  /** The hash of each image by its path. */
  #images = new Map<string, string>();

  /** Learns from the file of the window, which arrives in pieces: `data` is the reply for the piece at `offset`. */
  observe(path: string, offset: number, data: unknown): void {
    const { data: piece } = OutputPreviewResultSchema.safeParse(data);
    if (offset === 0) {
      this.#images = new Map();
      this.#chunks = [];
      this.#next = { offset, cursor: piece?.cursor, sha256: piece?.sha256 };
    }
    const next = this.#next;
    const isReport = path.endsWith('.ui.json') && piece?.path === path && piece.totalBytes <= MAX_REPORT_BYTES;
    if (!isReport || offset !== next.offset || piece.cursor !== next.cursor || piece.sha256 !== next.sha256) {
      this.#chunks = [];
      return;
    }
    const chunk = Buffer.from(piece.base64, 'base64');
    next.offset += chunk.length;
    this.#chunks.push(chunk);
    if (!piece.complete) return;
    this.#images = imagesOf(Buffer.concat(this.#chunks).toString('utf8'));
    this.#chunks = [];
  }

  accepts(path: string): boolean {
    return this.#images.has(path);
  }

  /** Whether this reply holds the image as it was when the report was saved. */
  matches(data: unknown): boolean {
    const { data: image } = OutputPreviewResultSchema.safeParse(data);
    return image !== undefined && this.#images.get(image.path) === image.sha256;
  }
}

function imagesOf(document: string): Map<string, string> {
  const images = new Map<string, string>();
  try {
    const { spec } = parseUiReport(document, MAX_SAVED_UI_REPORT_CHARS);
    for (const element of Object.values(spec.elements)) {
      if (element.type !== 'Image' || element.props.source.kind !== 'output') continue;
      images.set(element.props.source.path, element.props.source.sha256);
    }
  } catch {
    // no report, no images
  }
  return images;
}
