import { lazy, Suspense } from 'react';
import { webLink } from '../../../contracts/web-link.js';

const ReportImage = lazy(async () => ({ default: (await import('../images/report-image.js')).ReportImage }));
const MAX_CHARS = 4_096;

/** Loads pictures of the web only, and none that could hold a program. Of all others it tells what they would show. */
export function MarkdownImage({ src, alt = '' }: { src?: string | undefined; alt?: string | undefined }) {
  const address = src && src.length <= MAX_CHARS ? webLink(src) : undefined;
  if (!address?.startsWith('https:') || /\.(?:svg|gif|avif|bmp|ico)$/i.test(new URL(address).pathname)) return alt;
  return (
    <Suspense fallback={alt}>
      <ReportImage
        source={{ kind: 'remote', url: address }}
        alt={alt || 'Image'}
        size="standard"
        fit="contain"
        aspectRatio="auto"
      />
    </Suspense>
  );
}
