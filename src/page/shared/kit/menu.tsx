import { ChevronRight } from 'lucide-react';
import { DropdownMenu as Radix } from 'radix-ui';
import { type ReactNode, use, useRef, useState } from 'react';
import type { Action, Submenu } from './action.js';
import { classes } from './classes.js';
import { FadeAway } from './fade-away.js';
import { LayerPlace } from './layer-place.js';

interface Props {
  /** The button that opens it. */
  trigger: ReactNode;
  /** A line is drawn between the groups. */
  groups: readonly (readonly (Action | Submenu)[])[];
}

export function Menu({ trigger, groups }: Props) {
  const place = use(LayerPlace);
  const chosen = useRef<Action>(undefined);
  const [isOpen, setOpen] = useState(false); // a table has many, and hardly ever an open one
  return (
    <Radix.Root modal={false} onOpenChange={setOpen}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      {isOpen && (
        <Radix.Portal container={place}>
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
            className={frame}
          >
            <Groups
              groups={groups}
              onChoose={(action) => {
                chosen.current = action;
              }}
            />
            <FadeAway />
          </Radix.Content>
        </Radix.Portal>
      )}
    </Radix.Root>
  );
}

const frame = classes(
  'z-50 max-h-(--radix-dropdown-menu-content-available-height) max-w-80 min-w-44 animate-menu overflow-y-auto',
  'rounded-lg border border-line bg-raised p-1 shadow-float outline-0',
);

interface GroupsProps extends Pick<Props, 'groups'> {
  onChoose: (action: Action) => void;
}

const Groups = ({ groups, onChoose }: GroupsProps) =>
  groups
    .filter((group) => group.length > 0)
    .map((group, index) => (
      <Radix.Group key={group[0]?.label} className={index > 0 ? 'mt-1 border-t border-line pt-1' : undefined}>
        {group.map((entry) =>
          'groups' in entry ? (
            <Sub key={entry.label} {...entry} onChoose={onChoose} />
          ) : (
            <Item key={entry.label} action={entry} onChoose={onChoose} />
          ),
        )}
      </Radix.Group>
    ));

const line = 'flex min-h-7 items-center gap-2 rounded-md px-2 py-1 outline-0 data-disabled:opacity-45';

function Item({ action, onChoose }: { action: Action; onChoose: GroupsProps['onChoose'] }) {
  const { label, name, icon: Icon, hint, disabled, danger } = action;
  return (
    <Radix.Item
      aria-label={name}
      title={hint}
      disabled={disabled}
      onSelect={() => onChoose(action)}
      className={classes(line, danger ? 'text-bad-ink data-highlighted:bg-bad-soft' : 'data-highlighted:bg-fill')}
    >
      <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
      {label}
    </Radix.Item>
  );
}

const Sub = ({ label, icon: Icon, groups, onChoose }: Submenu & GroupsProps) => (
  <Radix.Sub>
    <Radix.SubTrigger className={classes(line, 'data-highlighted:bg-fill data-[state=open]:bg-fill')}>
      <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
      {label}
      <ChevronRight aria-hidden className="ml-auto size-4 shrink-0" strokeWidth={1.75} />
    </Radix.SubTrigger>
    <Radix.Portal container={use(LayerPlace)}>
      <Radix.SubContent sideOffset={4} collisionPadding={8} className={frame}>
        <Groups groups={groups} onChoose={onChoose} />
        <FadeAway />
      </Radix.SubContent>
    </Radix.Portal>
  </Radix.Sub>
);
