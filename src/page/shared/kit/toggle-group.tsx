import type { LucideIcon } from 'lucide-react';
import { ToggleGroup as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { classes } from './classes.js';
import { Tooltip } from './tooltip.js';

interface GroupProps<Value extends string> {
  label: string;
  /** Nothing is chosen at first where there is no usual choice. */
  value: Value | undefined;
  onChange: (value: Value) => void;
  /** Each is a stop of the Tab key: for a few large ones, of which nobody expects arrow keys. */
  hasStops?: boolean;
  /** How the toggles stand: side by side unless it says otherwise. */
  className?: string;
  children: ReactNode;
}

/** One of its `Toggle`s or `ChoiceCard`s is pressed. Otherwise the group is one stop of the Tab key. */
export const ToggleGroup = <Value extends string>(props: GroupProps<Value>) => {
  const { label, value, onChange, hasStops = false, className = 'flex flex-wrap gap-0.5', children } = props;
  return (
    <Radix.Root
      type="multiple" // of buttons that are pressed; a group of one value would be made of radio buttons
      role="group"
      aria-label={label}
      rovingFocus={!hasStops}
      value={value === undefined ? [] : [value]}
      onValueChange={(values) => {
        const chosen = values.find((each) => each !== value);
        if (chosen !== undefined) onChange(chosen as Value);
      }}
      className={className}
    >
      {children}
    </Radix.Root>
  );
};

interface ToggleProps {
  value: string;
  label: string;
  icon?: LucideIcon;
  /** A picture in place of the words, which are then shown on hover and focus. */
  children?: ReactNode;
}

export function Toggle({ value, label, icon: Icon, children }: ToggleProps) {
  const isPicture = children !== undefined;
  const toggle = (
    <Radix.Item
      value={value}
      aria-label={isPicture ? label : undefined}
      className={classes(
        'inline-flex h-7 items-center justify-center gap-1.5 rounded-md font-medium whitespace-nowrap text-ink-2',
        'hover:not-disabled:not-aria-pressed:bg-fill hover:not-disabled:text-ink disabled:opacity-45 aria-pressed:bg-fill-strong aria-pressed:text-ink',
        isPicture ? 'w-7' : 'px-2.5',
      )}
    >
      {Icon && <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />}
      {children ?? label}
    </Radix.Item>
  );
  return isPicture ? <Tooltip text={label}>{toggle}</Tooltip> : toggle;
}
