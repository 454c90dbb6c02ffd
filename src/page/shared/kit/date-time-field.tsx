import type { ComponentProps } from 'react';
import { TextField } from './field.js';

interface Props extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  /** Date and time as a clock on the wall shows them, in no time zone: `2026-05-14T08:30`. */
  value: string;
  /** Gets an empty text while a part is missing. */
  onChange: (value: string) => void;
}

export const DateTimeField = ({ value, onChange, ...rest }: Props) => (
  <TextField
    type="datetime-local"
    max="9999-12-31T23:59" // else a year takes six digits
    className="tabular-nums"
    value={value}
    onChange={({ target }) => onChange(target.value)}
    {...rest}
  />
);
