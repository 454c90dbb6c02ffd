import type { ReactNode } from 'react';
import { webLink } from '../../../contracts/web-link.js';

/**
 * The system's browser opens it. What is no address of the web stays a plain text, and so does one of the application's
 * own pages, which would open another window.
 */
export function ExternalLink({ href, children }: { href?: string | undefined; children?: ReactNode }) {
  const address = webLink(href);
  if (!address || new URL(address).origin === location.origin) return children;
  return (
    <a href={address} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  );
}
