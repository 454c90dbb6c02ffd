import { ChevronDown } from 'lucide-react';
import { useField } from './field.js';
import { Select } from './select.js';

/** From here on, only the browser's own list opens at once. There, too, typing leads to a choice. */
const MANY = 50;

interface Props<Value extends string> {
  /** Its name, where no field around it gives one. */
  label?: string;
  value: Value;
  choices: readonly { value: Value; label: string }[];
  disabled?: boolean;
  /** Stays as it is for now, yet keeps the focus. */
  busy?: boolean | string | undefined;
  onChange: (value: Value) => void;
}

/** A `Select` that may have hundreds of choices, such as all agents. */
export const LongSelect = <Value extends string>(props: Props<Value>) =>
  props.choices.length > MANY ? <SystemSelect {...props} /> : <Select {...props} />;

const SystemSelect = <Value extends string>({ label, value, choices, disabled, busy, onChange }: Props<Value>) => (
  <div className="relative">
    <select
      {...useField()}
      aria-label={label}
      aria-disabled={busy ? true : undefined}
      value={value}
      disabled={disabled}
      onChange={({ target }) => busy || onChange(target.value as Value)}
      className="h-8 w-full appearance-none truncate rounded-md border border-line-strong bg-raised pr-8 pl-2.5 text-ink disabled:opacity-45"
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
