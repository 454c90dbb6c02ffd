/** In the place of a page of a PDF. */
export const PAGE_WITHOUT_TEXT = '[No text. If this page was scanned, it has to go through OCR first.]';

export const ONLY_PICTURES = 'There is no text in this PDF, only pictures. Scanned pages have to go through OCR first.';
