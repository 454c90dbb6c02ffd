import PptxGenJS from 'pptxgenjs';
import type { PptxDocumentSchema } from '../../contracts/outputs/office-document.js';
import { isRightToLeft } from '../../contracts/writing-direction.js';
import { breakNotes, finishSlides, mendMasters, normalizePptxContentTypes } from './deck-package.js';
import { author, eastAsianFont } from './look.js';
import { palette, SlideCanvas } from './slide-canvas.js';
import { drawSlide } from './slide-layouts.js';

/** The package is a module, though its types say otherwise. */
const Deck = PptxGenJS as unknown as typeof PptxGenJS.default;

export async function generatePptx({ title, slides }: PptxDocumentSchema): Promise<Uint8Array> {
  const deck = new Deck();
  Object.assign(deck, { layout: 'LAYOUT_WIDE', author, company: author, subject: title, title });
  deck.theme = { headFontFace: eastAsianFont, bodyFontFace: eastAsianFont };
  const scales = slides.map((specification) => {
    const slide = deck.addSlide();
    const canvas = new SlideCanvas(slide, isRightToLeft(specification.title));
    slide.background = { color: palette.white };
    if (specification.notes) slide.addNotes(specification.notes);
    canvas.rectangle([0.65, 6.88, 12.03, 0.012], 'rule');
    canvas.text(title, [0.7, 6.98, 10.9, 0.38], { size: 9, colour: 'muted' });
    slide.slideNumber = {
      ...canvas.placed([12, 7, 0.6, 0.25]),
      fontFace: eastAsianFont,
      fontSize: 10,
      color: palette.muted,
      align: canvas.isMirrored ? 'left' : 'right',
      margin: 0,
    };
    drawSlide(canvas, specification);
    return canvas.scales;
  });
  const written = (await deck.write({ outputType: 'uint8array', compression: true })) as Uint8Array;
  return normalizePptxContentTypes(mendMasters(breakNotes(finishSlides(written, scales))));
}
