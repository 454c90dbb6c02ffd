const drawing = [
  ...['BT /F 10 Tf 50 700 Td (Pumps) Tj 100 0 Td (Jan) Tj 100 0 Td (Feb) Tj', '-200 -20 Td (All) Tj 200 0 Td (5) Tj'],
  ...['0 -20 Td (9.50) Tj 0.2 0 Td (9.50) Tj -200.2 0 Td (1) Tj', '0 -20 Td (Sum 10) Tj /F 6 Tf 31.7 4 Td (6) Tj ET'],
].join(' ');
const objects = [
  '<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[7 0 R]>>>>',
  '<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 600 800]>>',
  '<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Font<</F 6 0 R>>>>/Annots[7 0 R]>>',
  '<</Type/Page/Parent 2 0 R>>',
  `<</Length ${drawing.length}>>stream\n${drawing}\nendstream`,
  '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  '<</Type/Annot/Subtype/Widget/FT/Tx/T(amount)/V(1250)/Rect[0 0 9 9]>>',
];
/** A PDF with a table, a form that was filled in, and a second page without text. */
export const filledForm = Buffer.from(
  `%PDF-1.4\n${objects.map((object, index) => `${index + 1} 0 obj${object}endobj\n`).join('')}trailer<</Root 1 0 R>>`,
);
