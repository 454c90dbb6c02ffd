import { DropdownMenu as Radix } from 'radix-ui';
import { type ReactNode, useRef } from 'react';
import type { Action } from './action.js';
import { classes } from './classes.js';

interface Props {
  /** The button that opens it. */
  trigger: ReactNode;
  /** A line is drawn between the groups. */
  groups: readonly (readonly Action[])[];
}

export function Menu({ trigger, groups }: Props) {
  const chosen = useRef<Action>(undefined);
  return (
    <Radix.Root modal={false}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          align="end"
          sideOffset={4}
          collisionPadding={8}
          // The action runs when the focus is back on the button: a dialog that it opens returns it there.
          onCloseAutoFocus={() => {
            const action = chosen.current;
            chosen.current = undefined;
            if (action) queueMicrotask(action.run);
          }}
          className="z-50 min-w-44 animate-menu rounded-lg border border-line bg-raised p-1 shadow-float outline-0"
        >
          {groups
            .filter((group) => group.length > 0)
            .map((group, index) => (
              <Radix.Group key={group[0]?.label} className={index > 0 ? 'mt-1 border-t border-line pt-1' : undefined}>
                {group.map((action) => (
                  <Radix.Item
                    key={action.label}
                    disabled={action.disabled}
                    onSelect={() => {
                      chosen.current = action;
                    }}
                    className={classes(
                      'flex h-7 items-center gap-2 rounded-md px-2 outline-0 data-disabled:opacity-45',
                      action.danger ? 'text-bad-ink data-highlighted:bg-bad-soft' : 'data-highlighted:bg-fill',
                    )}
                  >
                    <action.icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
                    {action.label}
                  </Radix.Item>
                ))}
              </Radix.Group>
            ))}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
