export const pageStyles = `
* { box-sizing: border-box; }
body { max-width: 1040px; margin: 0 auto; padding: 32px; color: #17202a; font: 16px/1.6 system-ui, sans-serif; }
table { display: block; max-width: 100%; overflow-x: auto; border-collapse: collapse; }
th, td { padding: 8px; border: 1px solid #ccd1d1; text-align: start; }
h1, h2, h3, h4, h5, h6, p, li, th, td, pre, footer { unicode-bidi: plaintext; }
img { max-width: 100%; height: auto; }
pre { white-space: pre-wrap; overflow-wrap: anywhere; }
footer { margin-top: 32px; border-top: 1px solid #ddd; font-size: 12px; }
@media print {
  body { max-width: none; padding: 0 1px; overflow-wrap: break-word; } /* or the right border of a table is cut off */
  table { display: table; width: 100%; font-size: 11px; }
  th, td { max-width: 300px; } /* a long address breaks: the page is printed as small as its widest table needs it */
  pre { white-space: pre-wrap !important; }
  tr, img { break-inside: avoid; }
  img { max-height: 98vh; object-fit: contain; } /* a taller one would be split all the same */
  h1, h2, h3, h4, h5, h6 { break-after: avoid; }
  details > * { display: block; }
  details::details-content { content-visibility: visible; }
}
`;
