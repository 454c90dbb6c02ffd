import type { ReactNode } from 'react';
import { webLink } from '../../../contracts/web-link.js';

/** The system's browser opens it. What is no address of the web stays a plain text. */
export function ExternalLink({ href, children }: { href?: string | undefined; children?: ReactNode }) {
  const address = webLink(href);
  if (!address) return children;
  return (
    <a href={address} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  );
}
