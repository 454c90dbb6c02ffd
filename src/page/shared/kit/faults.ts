import { t } from '../language/translate.js';

/** What is wrong with a form, by the names of its fields. With `true`, a field is marked and the words stand elsewhere. */
export type Faults<Name extends string = string> = { readonly [Field in Name]?: string | boolean | undefined };

/** What a control says of itself. */
interface Control {
  value: string;
  validity: Partial<ValidityState>;
  required?: boolean;
  type?: string;
  min?: string;
  max?: string;
  maxLength?: number;
  /** In the language of the browser. */
  validationMessage?: string;
}

/** What its own rules (`required`, `min`, `max`, `maxLength`, `type`) have against its value. */
export function faultOf(control: Control): string | undefined {
  const { value, validity, type, min, max, maxLength = -1 } = control; // by name: an element's members are not its own
  const isBlank = type === 'password' ? !value : !value.trim();
  if (control.required && isBlank && !validity.badInput) return t('This field is required.');
  if (maxLength >= 0 && value.length > maxLength) return t('Use at most {max} characters.', { max: maxLength });
  if (validity.valid !== false) return undefined;
  if (type === 'datetime-local') return t('Choose a valid date and time.');
  if (type !== 'number') return control.validationMessage;
  if (min && max) return t('Enter a whole number from {min} to {max}.', { min: grouped(min), max: grouped(max) });
  return t('Enter a whole number.');
}

const grouped = (number: string) => Number(number).toLocaleString('en');

export const hasFaults = (faults: Faults): boolean => Object.values(faults).some(Boolean);
