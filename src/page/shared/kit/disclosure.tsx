import { ChevronRight } from 'lucide-react';
import { Collapsible as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { intoView } from './into-view.js';

/** Turns when the trigger around it, a `group`, is open. */
export const DisclosureMark = ({ className }: { className: string }) => (
  <ChevronRight
    aria-hidden
    className={`${className} shrink-0 transition-transform duration-80 group-data-[state=open]:rotate-90`}
    strokeWidth={1.75}
  />
);

/** What few people need, behind its title. */
export const Disclosure = ({ title, children }: { title: ReactNode; children: ReactNode }) => (
  <Radix.Root className="grid gap-2">
    <Radix.Trigger className="group -ml-1 flex min-h-6 items-center gap-1 justify-self-start rounded-md text-left font-medium text-ink-2 hover:text-ink">
      <DisclosureMark className="size-4" />
      {title}
    </Radix.Trigger>
    <Radix.Content ref={intoView} className="scroll-mt-8 pl-4">
      {children}
    </Radix.Content>
  </Radix.Root>
);
