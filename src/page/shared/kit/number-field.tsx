import type { ComponentProps } from 'react';
import { TextField } from './field.js';

interface Props extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  /** `NaN` while it holds no number. */
  value: number;
  onChange: (value: number) => void;
}

/** A whole number unless `step` says otherwise. */
export const NumberField = ({ value, onChange, ...rest }: Props) => (
  <TextField
    type="number"
    step={1}
    className="max-w-50"
    value={Number.isNaN(value) ? '' : value}
    onChange={({ target }) => onChange(target.valueAsNumber)}
    {...rest}
  />
);
