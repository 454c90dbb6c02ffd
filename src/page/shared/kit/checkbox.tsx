import { type ComponentProps, type ReactNode, useId } from 'react';

interface Props extends Omit<ComponentProps<'input'>, 'type' | 'onChange'> {
  onChange: (checked: boolean) => void;
  hint?: string;
  children: ReactNode;
}

export function Checkbox({ onChange, hint, children, ...rest }: Props) {
  const about = useId();
  return (
    <div className="has-disabled:opacity-45">
      <label className="flex min-h-6 items-center gap-2">
        <input
          type="checkbox"
          className="size-4 shrink-0 accent-accent"
          aria-describedby={hint ? about : undefined}
          onChange={(event) => onChange(event.target.checked)}
          {...rest}
        />
        {children}
      </label>
      {hint && (
        <p id={about} className="pl-6 text-xs text-pretty text-ink-3">
          {hint}
        </p>
      )}
    </div>
  );
}
