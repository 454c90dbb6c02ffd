import { type ComponentProps, type ReactNode, useId } from 'react';

interface Props extends Omit<ComponentProps<'input'>, 'type' | 'onChange'> {
  onChange: (checked: boolean) => void;
  hint?: string;
  /** The box says how things are, which is changed elsewhere: as easy to read as any text. */
  fixed?: boolean;
  children: ReactNode;
}

export function Checkbox({ onChange, hint, fixed, disabled, children, ...rest }: Props) {
  const about = useId();
  return (
    <div className={fixed ? undefined : 'has-disabled:opacity-45'}>
      <label className="flex min-h-6 items-start gap-2 py-0.5">
        <input
          type="checkbox"
          className="mt-0.5 size-4 shrink-0 accent-accent"
          aria-describedby={hint ? about : undefined}
          disabled={fixed || disabled}
          onChange={(event) => onChange(event.target.checked)}
          {...rest}
        />
        {children}
      </label>
      {hint && (
        <p id={about} className="ps-6 text-xs text-pretty text-ink-3">
          {hint}
        </p>
      )}
    </div>
  );
}

interface TickProps extends Omit<Props, 'children' | 'hint' | 'fixed'> {
  /** Its name, where it stands alone: "Select Network query". */
  label: string;
}

/** A tick box without words, in a row or above a column. */
export const Tick = ({ label, onChange, ...rest }: TickProps) => (
  <label className="-m-1 grid size-6 shrink-0 place-items-center has-disabled:opacity-45">
    <input
      type="checkbox"
      aria-label={label}
      className="size-4 accent-accent"
      onChange={(event) => onChange(event.target.checked)}
      {...rest}
    />
  </label>
);
