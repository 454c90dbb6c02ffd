import { ChevronRight } from 'lucide-react';
import { Collapsible as Radix } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { intoView } from './into-view.js';

/** Turns when the trigger around it, a `group`, is open. */
export const DisclosureMark = ({ className }: { className: string }) => (
  <ChevronRight
    aria-hidden
    className={`${className} shrink-0 transition-transform duration-80 group-data-[state=open]:rotate-90`}
    strokeWidth={1.75}
  />
);

interface Props {
  title: ReactNode;
  /** Whether it is open by itself. The user's own choice lasts until that changes. */
  open?: boolean;
  /** Makes it the owner's to open and close. */
  onOpen?: (open: boolean) => void;
  children: ReactNode;
}

/** What few people need, behind its title. */
export function Disclosure({ title, open = false, onOpen, children }: Props) {
  const [choice, setChoice] = useState({ of: open, open });
  return (
    <Radix.Root
      open={choice.of === open && !onOpen ? choice.open : open}
      onOpenChange={onOpen ?? ((chosen) => setChoice({ of: open, open: chosen }))}
      className="grid gap-2"
    >
      <Radix.Trigger className="group -ms-1 flex min-h-6 items-center gap-1 justify-self-start rounded-md text-start font-medium text-ink-2 hover:text-ink">
        <DisclosureMark className="size-4" />
        {title}
      </Radix.Trigger>
      <Radix.Content ref={open ? undefined : intoView} className="scroll-mt-8 ps-4">
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}
