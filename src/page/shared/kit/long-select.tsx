import { ChevronDown } from 'lucide-react';
import { useField } from './field.js';

interface Props<Value extends string> {
  /** Its name, where no field around it gives one. */
  label?: string;
  value: Value;
  choices: readonly { value: Value; label: string }[];
  disabled?: boolean;
  onChange: (value: Value) => void;
}

/** A `Select` of hundreds: the browser's own list opens at once, however long it is, and typing leads to a choice. */
export const LongSelect = <Value extends string>({ label, choices, onChange, ...rest }: Props<Value>) => (
  <div className="relative">
    <select
      {...useField()}
      aria-label={label}
      onChange={({ target }) => onChange(target.value as Value)}
      className="h-8 w-full appearance-none truncate rounded-md border border-line-strong bg-raised pr-8 pl-2.5 text-ink disabled:opacity-45"
      {...rest}
    >
      {choices.map((choice) => (
        <option key={choice.value} value={choice.value}>
          {choice.label}
        </option>
      ))}
    </select>
    <ChevronDown
      aria-hidden
      className="pointer-events-none absolute top-2 right-2.5 size-4 text-ink-2"
      strokeWidth={1.75}
    />
  </div>
);
