import { Check, ChevronDown, type LucideIcon } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import { type ReactNode, use, useState } from 'react';
import { missClick } from './button.js';
import { classes } from './classes.js';
import { FadeAway } from './fade-away.js';
import { useField } from './field.js';
import { LayerPlace } from './layer-place.js';

const looks = {
  field: 'h-8 w-full justify-between border border-line-strong bg-raised px-2.5 text-ink',
  filter: 'h-8 max-w-60 border border-line-strong bg-raised px-2.5 text-ink',
  bar: 'h-7 px-2 font-medium text-ink-2 hover:not-disabled:bg-fill hover:not-disabled:text-ink',
} as const;

/** Of so many, the first letter chooses one before the list is open. More would make every page with the list slow. */
const MAX_READY = 50;

interface Choice<Value extends string> {
  value: Value;
  label: string;
  /** Stands before the label, and says nothing by itself. */
  picture?: ReactNode;
  disabled?: boolean;
}

interface Props<Value extends string> {
  value: Value;
  onChange: (value: Value) => void;
  choices: readonly Choice<Value>[];
  disabled?: boolean;
  /** Stays as it is for now, yet keeps the focus, which a disabled control would lose. */
  busy?: boolean | string | undefined;
  /** Its name, where no field around it gives one. */
  label?: string;
  id?: string;
  /** Filters stand beside a search, as wide as their words. */
  look?: keyof typeof looks;
  icon?: LucideIcon;
  /** In place of giving the focus back to the control. */
  onCloseAutoFocus?: (event: Event) => void;
}

export function Select<Value extends string>(props: Props<Value>) {
  const { value, onChange, choices, disabled, busy, label, id, look = 'field', icon: Icon, onCloseAutoFocus } = props;
  const { name, ...field } = useField() ?? {};
  const [isOpen, setOpen] = useState(false);
  const chosen = choices.find((choice) => choice.value === value);
  return (
    <Radix.Root
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      onOpenChange={setOpen}
      disabled={disabled}
      {...(name && { name })}
    >
      <Radix.Trigger
        id={id}
        aria-label={label}
        aria-disabled={busy ? true : undefined}
        // A disabled group around it stops clicks, but not the press with which the list opens.
        onPointerDown={(event) => (busy || event.currentTarget.matches(':disabled')) && event.preventDefault()}
        onClick={(event) => busy && event.preventDefault()}
        onKeyDown={(event) => busy && event.key !== 'Tab' && event.preventDefault()} // letters choose without the list
        {...field}
        className={classes(
          'inline-flex min-w-0 items-center gap-1.5 rounded-md whitespace-nowrap disabled:opacity-45 aria-disabled:opacity-60',
          looks[look],
        )}
      >
        {Icon && <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />}
        {chosen?.picture}
        <span className={classes('truncate', look === 'bar' && 'bar-label')}>
          <Radix.Value placeholder={chosen?.label}>{chosen?.label}</Radix.Value>
        </span>
        <ChevronDown aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
      </Radix.Trigger>
      <Radix.Portal container={use(LayerPlace)}>
        <Radix.Content
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          onPointerDownOutside={missClick}
          {...(onCloseAutoFocus && { onCloseAutoFocus })}
          className="z-50 max-h-(--radix-select-content-available-height) max-w-[calc(100vw-16px)] min-w-(--radix-select-trigger-width) animate-menu overflow-hidden rounded-lg border border-line bg-raised shadow-float"
        >
          <Radix.Viewport className="p-1">
            {(isOpen || choices.length <= MAX_READY ? choices : []).map((choice) => (
              <Radix.Item
                key={choice.value}
                value={choice.value}
                disabled={choice.disabled}
                className="flex min-h-7 items-center gap-2 rounded-md py-1 pr-2 pl-7 wrap-anywhere outline-0 data-disabled:opacity-45 data-highlighted:bg-fill"
              >
                <Radix.ItemIndicator className="absolute left-3">
                  <Check aria-hidden className="size-4" strokeWidth={1.75} />
                </Radix.ItemIndicator>
                {choice.picture}
                <Radix.ItemText>{choice.label}</Radix.ItemText>
              </Radix.Item>
            ))}
          </Radix.Viewport>
          <FadeAway />
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
