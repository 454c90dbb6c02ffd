import type { LucideIcon } from 'lucide-react';
import { ToggleGroup as Radix } from 'radix-ui';
import { type ComponentProps, useId } from 'react';
import { classes } from './classes.js';
import { ToggleGroup } from './toggle-group.js';

/** A choice that needs a word of explanation. The cards stand side by side where there is room. */
export const ChoiceCards = <Value extends string>(
  props: Omit<ComponentProps<typeof ToggleGroup<Value>>, 'className'>,
) => (
  <ToggleGroup {...props} hasStops className="grid grid-cols-[repeat(auto-fit,minmax(min(200px,100%),1fr))] gap-2" />
);

interface CardProps {
  value: string;
  icon: LucideIcon;
  title: string;
  hint?: string;
}

export function ChoiceCard({ value, icon: Icon, title, hint }: CardProps) {
  const id = useId();
  return (
    <Radix.Item
      value={value}
      {...(hint && { 'aria-labelledby': `${id}-title`, 'aria-describedby': `${id}-hint` })}
      className={classes(
        hint ? 'content-start' : 'content-center', // side by side, their titles are on one line
        'grid min-h-12 grid-cols-[auto_1fr] items-center gap-x-2.5 rounded-lg border border-line-strong px-3 py-2 text-left hover:not-disabled:not-aria-pressed:bg-fill disabled:opacity-45 aria-pressed:border-accent-ink aria-pressed:bg-accent-soft aria-pressed:text-accent-ink',
      )}
    >
      <Icon aria-hidden className="mt-0.5 size-4 self-start" strokeWidth={1.75} />
      <span id={`${id}-title`} className="font-medium">
        {title}
      </span>
      {hint && (
        <span id={`${id}-hint`} className="col-start-2 text-xs text-pretty text-ink-2">
          {hint}
        </span>
      )}
    </Radix.Item>
  );
}
