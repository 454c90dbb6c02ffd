import { createContext, type ReactNode, use } from 'react';
import { webLink } from '../../../contracts/web-link.js';

/** False where the reader is in the middle of something that a link would lead away from. */
export const LinksLead = createContext(true);

/**
 * A link that the system's browser opens. What is no address of the web stays a plain text, and so does one of the
 * application's own pages, which would open another window.
 */
export function ExternalLink({ href, children }: { href?: string | undefined; children?: ReactNode }) {
  const leads = use(LinksLead);
  const address = webLink(href);
  if (!address || new URL(address).origin === location.origin) return children;
  if (!leads) return <u>{children}</u>;
  return (
    <a href={address} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  );
}
