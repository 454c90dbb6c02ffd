import type { ReactNode } from 'react';
import { Disclosure } from '../../shared/kit/disclosure.js';

interface Props {
  label: string;
  /** Its label, and how things stand. */
  title: string;
  open?: boolean;
  children: ReactNode;
}

/** A subject that few people change, between the others of its category. */
export const FoldedCard = ({ label, title, open = false, children }: Props) => (
  <section aria-label={label} className="mt-6 border-t border-line pt-6">
    <Disclosure title={title} open={open}>
      <div className="grid gap-4 pt-2">{children}</div>
    </Disclosure>
  </section>
);
