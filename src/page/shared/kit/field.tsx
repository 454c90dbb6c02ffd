import { type ComponentProps, createContext, type ReactNode, use, useId } from 'react';
import { classes } from './classes.js';
import { FaultsContext } from './form.js';
import { wholeUndo } from './whole-undo.js';

interface FieldIds {
  id: string;
  name: string;
  'aria-describedby': string | undefined;
  'aria-invalid': true | undefined;
}
const FieldContext = createContext<FieldIds | undefined>(undefined);

/** What ties a control to the field around it. */
export const useField = () => use(FieldContext);

interface Props {
  label: string;
  /** The name by which the `Form` around speaks of the field. */
  name?: string;
  hint?: string;
  /** What is wrong with the value. */
  error?: string;
  /** One control of the kit, with or without a button beside it. */
  children: ReactNode;
}

export function Field({ label, name, hint, error: given, children }: Props) {
  const id = useId();
  const key = name ?? id;
  const error = given || use(FaultsContext)[key];
  const about = `${id}-about`;
  const words = typeof error === 'string' ? error || hint : hint;
  const ids = {
    id,
    name: key,
    'aria-describedby': words ? about : undefined,
    'aria-invalid': error ? (true as const) : undefined,
  };
  return (
    <div className="grid min-w-0 grid-cols-1 gap-1">
      <label htmlFor={id} className="font-medium">
        {label}
      </label>
      <FieldContext value={ids}>{children}</FieldContext>
      {words && (
        <p
          id={about}
          className={classes('text-xs text-pretty wrap-anywhere', words === hint ? 'text-ink-3' : 'text-bad-ink')}
        >
          {words}
        </p>
      )}
    </div>
  );
}

const frame = classes(
  'w-full rounded-md border border-line-strong bg-raised px-2.5 text-ink',
  'read-only:bg-fill disabled:opacity-45 aria-invalid:border-bad-ink',
  'focus-visible:border-focus focus-visible:outline-1 focus-visible:outline-offset-0',
);

export const TextField = ({ className, ...rest }: ComponentProps<'input'>) => (
  <input {...useField()} className={classes('h-8', frame, className)} {...rest} />
);

export const TextArea = ({ className, ...rest }: ComponentProps<'textarea'>) => (
  <textarea ref={wholeUndo} {...useField()} className={classes('min-h-16 py-1.5', frame, className)} {...rest} />
);
