import sanitizeHtml from 'sanitize-html';
import { imageDataUrl } from '../../contracts/executions/attachments.js';
import { pageStyles } from './page-styles.js';
import type { Source } from './source.js';

const tags =
  'main article section header footer h1 h2 h3 h4 h5 h6 p div span br hr strong em b i s sub sup ul ol li blockquote pre code ' +
  'table thead tbody tfoot tr th td caption a img figure figcaption details summary';
const styles =
  'color background-color font-size font-weight font-style text-align white-space border border-bottom border-top ' +
  'border-collapse padding margin width max-width height display gap grid-template-columns page-break-inside break-inside';

/** Nothing that could name an address. */
const styleValue = /^[A-Za-z0-9\s#.,%()-]+$/;

/** The types of the package leave out one of its options. */
type Options = sanitizeHtml.IOptions & { readonly allowedEmptyAttributes: readonly string[] };

const rules: Options = {
  allowedTags: tags.split(' '),
  nonTextTags: ['script', 'style', 'textarea', 'option', 'head'],
  allowedAttributes: {
    '*': ['style', 'dir'],
    a: ['href', 'title'],
    img: ['src', 'alt', 'width', 'height'],
    th: ['colspan', 'rowspan', 'scope'],
    td: ['colspan', 'rowspan'],
  },
  allowedEmptyAttributes: ['alt', 'src'],
  allowedSchemes: ['https', 'http', 'mailto'],
  allowedSchemesByTag: { img: ['data'] },
  allowProtocolRelative: false,
  allowedStyles: { '*': Object.fromEntries(styles.split(' ').map((property) => [property, [styleValue]])) },
};

const escapes: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

const struckByStyle = (tagName: string, attribs: sanitizeHtml.Attributes) => ({
  tagName: /line-through/i.test(attribs.style ?? '') ? 's' : tagName,
  attribs,
});

/** The page that is saved or printed: what the model wrote, without anything that runs or loads. */
export function reportHtml(html: string, { name, images }: Pick<Source, 'name' | 'images'>): string {
  const assets = images.map(imageDataUrl);
  const img = (tagName: string, attributes: sanitizeHtml.Attributes) => {
    const [, asset] = /^\{\{asset:(\d+)\}\}$/.exec(attributes.src ?? '') ?? [];
    return { tagName, attribs: { ...attributes, src: (asset && assets[Number(asset)]) || '' } };
  };
  /** On which side a list, a quote or a table begins, its text decides. */
  const sided = (tagName: string, attributes: sanitizeHtml.Attributes) => ({
    tagName,
    attribs: { ...attributes, dir: 'auto' },
  });
  const struckOut = { del: 's', strike: 's', span: struckByStyle }; // their text alone would count again
  const transformTags = { img, ...struckOut, ul: sided, ol: sided, table: sided, blockquote: sided };
  const content = sanitizeHtml(html, { ...rules, transformTags });
  if (!content.replace(/<[^>]*>/g, '').trim() && !/<img[^>]* src="data:image\//.test(content)) {
    throw new Error('The conversion produced an empty report.');
  }
  const title = name.replace(/[&<>"']/g, (sign) => escapes[sign] ?? sign);
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; form-action 'none'; base-uri 'none'">
<title>${title}</title>
<style>${pageStyles}</style>
</head>
<body dir="auto">
${content}
<footer>Source: ${title}</footer>
</body>
</html>
`;
}
