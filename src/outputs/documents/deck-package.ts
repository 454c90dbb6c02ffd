import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';

type Rewrite = (text: string, name: string, parts: Readonly<Record<string, Uint8Array>>) => string;

/** Without a change the same bytes come back. */
function rewriteParts(deck: Uint8Array, which: RegExp, rewrite: Rewrite): Uint8Array {
  const parts = unzipSync(deck);
  let isChanged = false;
  for (const [name, bytes] of Object.entries(parts)) {
    if (!which.test(name)) continue;
    const text = strFromU8(bytes);
    const rewritten = rewrite(text, name, parts);
    if (rewritten === text) continue;
    parts[name] = strToU8(rewritten);
    isChanged = true;
  }
  return isChanged ? zipSync(parts) : deck;
}

const slideMaster =
  /<Override PartName="\/(ppt\/slideMasters\/slideMaster\d+\.xml)" ContentType="application\/vnd\.openxmlformats-officedocument\.presentationml\.slideMaster\+xml"\s*\/>/g;

/** Takes out the declarations of slide masters that the package does not have. Strict readers refuse it otherwise. */
export const normalizePptxContentTypes = (deck: Uint8Array): Uint8Array =>
  rewriteParts(deck, /^\[Content_Types\]\.xml$/, (text, _, parts) =>
    text.replace(slideMaster, (declaration, part: string) => (part in parts ? declaration : '')),
  );

/**
 * Writes down how far each text has to shrink: PowerPoint finds that out only when somebody edits the text. `scales` has
 * a list for each slide, with the texts in their order. A table and the number of the slide get ids that no other shape has.
 */
export const finishSlides = (deck: Uint8Array, scales: readonly (readonly number[])[]): Uint8Array =>
  rewriteParts(deck, /^ppt\/slides\/slide\d+\.xml$/, (text, name) => {
    const ofSlide = scales[Number(/\d+/.exec(name)) - 1]?.values();
    return text
      .replaceAll('<a:normAutofit/>', (asIs) => {
        const scale = ofSlide?.next().value ?? 1;
        return scale < 1 ? `<a:normAutofit fontScale="${Math.round(scale * 100_000)}"/>` : asIs;
      })
      .replace(/id="\d+" name="Table/, 'id="999" name="Table')
      .replace('id="25" name="Slide Number', 'id="1000" name="Slide Number');
  });

/** A line feed in the middle of a text counts as a blank. */
export const breakNotes = (deck: Uint8Array): Uint8Array =>
  rewriteParts(deck, /^ppt\/notesSlides\/notesSlide\d+\.xml$/, (text) =>
    text.replace(/<a:t>[^<]+/g, (notes) => notes.replace(/\r\n|\r|\n/g, '</a:t></a:r><a:br/><a:r><a:t>')),
  );
