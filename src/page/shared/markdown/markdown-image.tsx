import { webLink } from '../../../contracts/web-link.js';

const MAX_CHARS = 4_096;

/** Loads pictures of the web only, and none that could hold a program. Of all others it tells what they would show. */
export function MarkdownImage({ src, alt = '' }: { src?: string | undefined; alt?: string | undefined }) {
  const address = src && src.length <= MAX_CHARS ? webLink(src) : undefined;
  const isPicture = address?.startsWith('https:') && !/\.(?:svg|gif|avif|bmp|ico)$/i.test(new URL(address).pathname);
  if (!isPicture) return alt;
  return (
    <img
      src={address}
      alt={alt || 'Image'}
      loading="lazy"
      referrerPolicy="no-referrer"
      className="inline max-h-90 max-w-full rounded-md"
    />
  );
}
