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

/** What PowerPoint offers to repair, or passes over, as the library writes it. */
const mends: readonly (readonly [part: RegExp, wrong: RegExp, right: string])[] = [
  [
    /^ppt\/presentation\.xml$/,
    /(<p:sldIdLst>.*)(<p:notesMasterIdLst>.*<\/p:notesMasterIdLst>)(.*<p:notesSz cx="\d+" cy=)"\d+"/,
    '$2$1$3"9144000"',
  ],
  [/^ppt\/notesMasters\/_rels\//, /theme1\.xml/, 'theme2.xml'],
  [
    /^\[Content_Types\]\.xml$/,
    /<Override PartName="\/ppt\/theme\/theme1(\.xml"[^>]*>)/,
    '$&<Override PartName="/ppt/theme/theme2$1',
  ],
  [/^ppt\/notesSlides\/notesSlide/, /<a:r>(<a:rPr[^>]*>)?<a:t><\/a:t><\/a:r>/g, ''],
  [/^ppt\/slide\w+\/slide/, /idx="4294967295"/, 'idx="12"'],
];

/**
 * The master of the notes gets its place, a theme of its own and the page that it is laid out for. The number of a slide
 * belongs to its layout.
 */
export function mendMasters(deck: Uint8Array): Uint8Array {
  const parts = unzipSync(deck, { filter: ({ name }) => !name.endsWith('/') });
  for (const [name, bytes] of Object.entries(parts)) {
    const [, wrong, right = ''] = mends.find(([part]) => part.test(name)) ?? [];
    if (wrong) parts[name] = strToU8(strFromU8(bytes).replace(wrong, right));
    if (name === 'ppt/theme/theme1.xml') parts['ppt/theme/theme2.xml'] = bytes;
  }
  return zipSync(parts);
}
