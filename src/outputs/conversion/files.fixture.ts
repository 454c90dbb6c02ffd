import { constants, deflateRawSync, deflateSync } from 'node:zlib';
import { strToU8, zipSync } from 'fflate';

interface PdfOptions {
  pages?: number;
  /** A font for the text, beside the usual one, as a PDF object. */
  font?: string;
  /** Of the file as a whole, such as its encryption. */
  trailer?: string;
}

/** A small PDF that draws the same on each page. */
export const pdfOf = (drawing: string, options: PdfOptions = {}): Buffer => pdfFile(deflateSync(drawing), options);

/** A PDF of a few hundred kilobytes that unpacks to so many million blanks. */
export function pdfBomb(millions: number): Buffer {
  const million = deflateRawSync(Buffer.alloc(1_000_000, ' '), { finishFlush: constants.Z_FULL_FLUSH });
  return pdfFile(Buffer.concat([Buffer.from([0x78, 0x01]), ...Array(millions).fill(million)]), {});
}

function pdfFile(content: Buffer, { pages = 1, font, trailer = '' }: PdfOptions): Buffer {
  const packed = content.toString('latin1');
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages}/Kids[${'3 0 R '.repeat(pages)}]>>`,
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${packed.length}/Filter/FlateDecode>>stream\n${packed}\nendstream`,
    font ?? '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ];
  let file = '%PDF-1.4\n';
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`;
  const end = `trailer<</Size ${objects.length + 1}/Root 1 0 R${trailer}>>\nstartxref\n${file.length}\n%%EOF`;
  return Buffer.from(file + table + end, 'latin1');
}

/** Draws lines of text one below the other. */
export const drawn = (...lines: string[]): string =>
  `BT /F 12 Tf 50 800 Td ${lines.map((line) => `(${line}) Tj 0 -20 Td`).join(' ')} ET`;

export const zipOf = (parts: Record<string, string>): Uint8Array =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])));
