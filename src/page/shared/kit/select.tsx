import { Check, ChevronDown, type LucideIcon } from 'lucide-react';
import { Select as Radix } from 'radix-ui';
import { classes } from './classes.js';
import { useField } from './field.js';

const looks = {
  field: 'h-8 w-full justify-between border border-line-strong bg-raised px-2.5 text-ink',
  bar: 'h-7 px-2 font-medium text-ink-2 hover:not-disabled:bg-fill hover:not-disabled:text-ink',
} as const;

interface Choice<Value extends string> {
  value: Value;
  label: string;
  disabled?: boolean;
}

interface Props<Value extends string> {
  value: Value;
  onChange: (value: Value) => void;
  choices: readonly Choice<Value>[];
  disabled?: boolean;
  /** Its name, where no field around it gives one. */
  label?: string;
  id?: string;
  look?: keyof typeof looks;
  icon?: LucideIcon;
}

export function Select<Value extends string>(props: Props<Value>) {
  const { value, onChange, choices, disabled, label, id, look = 'field', icon: Icon } = props;
  return (
    <Radix.Root value={value} onValueChange={(chosen) => onChange(chosen as Value)} disabled={disabled}>
      <Radix.Trigger
        id={id}
        aria-label={label}
        // A disabled group around it stops clicks, but not the press with which the list opens.
        onPointerDown={(event) => event.currentTarget.matches(':disabled') && event.preventDefault()}
        {...useField()}
        className={classes(
          'inline-flex min-w-0 items-center gap-1.5 rounded-md whitespace-nowrap disabled:opacity-45',
          looks[look],
        )}
      >
        {Icon && <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />}
        <span className={classes('truncate', look === 'bar' && 'bar-label')}>
          <Radix.Value />
        </span>
        <ChevronDown aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          className="z-50 max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) animate-menu overflow-hidden rounded-lg border border-line bg-raised shadow-float"
        >
          <Radix.Viewport className="p-1">
            {choices.map((choice) => (
              <Radix.Item
                key={choice.value}
                value={choice.value}
                disabled={choice.disabled}
                className="flex h-7 items-center gap-2 rounded-md pr-2 pl-7 outline-0 data-disabled:opacity-45 data-highlighted:bg-fill"
              >
                <Radix.ItemIndicator className="absolute left-3">
                  <Check aria-hidden className="size-4" strokeWidth={1.75} />
                </Radix.ItemIndicator>
                <Radix.ItemText>{choice.label}</Radix.ItemText>
              </Radix.Item>
            ))}
          </Radix.Viewport>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
