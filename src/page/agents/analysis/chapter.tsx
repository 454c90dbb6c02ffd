import { Collapsible as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { DisclosureMark } from '../../shared/kit/disclosure.js';

interface Props {
  title: string;
  /** From the beginning. */
  open?: boolean;
  /** Built when it is open. */
  children: ReactNode;
}

/** One subject of the analysis, behind its heading. */
export const Chapter = ({ title, open = false, children }: Props) => (
  <Radix.Root defaultOpen={open} asChild>
    <section aria-label={title} className="border-t border-line">
      <h3>
        <Radix.Trigger className="group flex min-h-11 w-full items-center gap-1 rounded-md text-left text-md font-semibold -outline-offset-2">
          <DisclosureMark className="size-4 text-ink-3" />
          {title}
        </Radix.Trigger>
      </h3>
      <Radix.Content className="grid gap-3 pb-4 pl-5 max-[720px]:pl-0">{children}</Radix.Content>
    </section>
  </Radix.Root>
);
