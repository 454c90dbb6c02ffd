import { useMemo } from 'react';
import { webLink } from '../../contracts/web-link.js';
import { isTooDeepHtml } from './html-depth.js';

interface Props {
  /** As it was written. */
  html: string;
  title: string;
  className?: string;
}

/** Shows a page that somebody else has written: no program of it runs, nothing is loaded, and links open outside. */
export function SafeHtml({ html, title, className }: Props) {
  const page = useMemo(() => safeHtmlPreview(html), [html]);
  return (
    <iframe
      title={title}
      srcDoc={page}
      sandbox="allow-popups allow-popups-to-escape-sandbox"
      referrerPolicy="no-referrer"
      className={className}
      style={{ colorScheme: 'light', backgroundColor: 'white' }} // most pages rely on it
    />
  );
}

const policy =
  "default-src 'none'; script-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; connect-src 'none'; form-action 'none'; base-uri 'none'";
/** A frame brings the content of a template back to life, where nothing here has looked. */
const dropped = 'script, iframe, frame, object, embed, base, link, form, template, meta[http-equiv]';
const leading = /^(on.*|href|target|ping|download|xlink:href|srcdoc|action|formaction)$/i;

/** The whole page as a text, without what could run, load or lead away. Links of the web stay. */
export function safeHtmlPreview(html: string): string {
  const page = isTooDeepHtml(html) ? withoutTags(html) : new DOMParser().parseFromString(html, 'text/html');
  for (const element of page.querySelectorAll(dropped)) element.remove();
  for (const element of page.querySelectorAll('*')) {
    const link = element instanceof HTMLAnchorElement ? webLink(element.getAttribute('href') ?? '') : undefined;
    for (const { name } of [...element.attributes]) if (leading.test(name)) element.removeAttribute(name);
    if (!link) continue;
    element.setAttribute('href', link);
    element.setAttribute('target', '_blank');
    element.setAttribute('rel', 'noopener noreferrer');
  }
  const meta = page.createElement('meta');
  meta.httpEquiv = 'Content-Security-Policy';
  meta.content = policy;
  page.head.prepend(meta);
  return `<!doctype html>${page.documentElement.outerHTML}`;
}

function withoutTags(html: string): Document {
  const page = document.implementation.createHTMLDocument();
  const text = page.createElement('pre');
  text.style.whiteSpace = 'pre-wrap';
  text.textContent = html.replace(/<[^<>]*>/g, ' ');
  page.body.append(text);
  return page;
}
