import { Collapsible as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { DisclosureMark } from '../../shared/kit/disclosure.js';
import { useConversation } from '../conversation.js';

/**
 * Its title stands in a line with others, its content below that line, which has to wrap. While it is open, the
 * conversation does not move.
 */
export function SideDisclosure({ title, children }: { title: string; children: ReactNode }) {
  const { view } = useConversation();
  return (
    <Radix.Root className="contents" onOpenChange={view.onToggle}>
      <Radix.Trigger className="group flex h-6 items-center gap-0.5 rounded-md pr-2 pl-1 text-ink-3 hover:bg-fill hover:text-ink-2">
        <DisclosureMark className="size-3.5" />
        {title}
      </Radix.Trigger>
      <Radix.Content data-thoughts className="order-1 mb-2 basis-full border-l-2 border-line pl-3 text-ink-2">
        {children}
      </Radix.Content>
    </Radix.Root>
  );
}
