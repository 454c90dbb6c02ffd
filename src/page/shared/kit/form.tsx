import { type ComponentProps, createContext, type SubmitEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { type Faults, faultOf, hasFaults } from './faults.js';

export const FaultsContext = createContext<Faults>({});
/** Told the name of a field whose value has changed without being typed. */
export const EditedContext = createContext<(name: string) => void>(() => {});

interface Props extends Omit<ComponentProps<'form'>, 'onSubmit'> {
  /** What the fields cannot know by themselves, asked when the form is sent. It comes before their own rules. */
  check?: () => Faults;
  /** Called when everything is in order. */
  onSubmit: () => void;
}

/**
 * Says below each `Field` with a `name` what is wrong with it, and leads to the first one. Rules that a field can know
 * stand on its control (`required`, `min`, `max`, `maxLength`). A message goes when its field is edited.
 */
export function Form({ check, onSubmit, children, ...rest }: Props) {
  const [faults, setFaults] = useState<Faults>({});

  const submit = (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault();
    event.stopPropagation(); // a dialog in a form is no part of it
    const { currentTarget: form } = event;
    const found: Record<string, Faults[string]> = { ...check?.() };
    for (const control of form.elements) {
      if (isControl(control) && control.name) found[control.name] ||= faultOf(control);
    }
    flushSync(() => setFaults(found));
    if (hasFaults(found)) return form.querySelector<HTMLElement>('[aria-invalid=true]')?.focus();
    const focused = document.activeElement;
    flushSync(onSubmit);
    // After Enter in a field that is closed while the form is being sent, its button takes the focus.
    if (focused?.matches(':disabled')) (event.nativeEvent.submitter as HTMLElement | null)?.focus();
  };
  const edited = (name: string) => {
    if (faults[name]) setFaults({ ...faults, [name]: undefined });
  };
  const onChange = ({ target }: { target: EventTarget }) => isControl(target) && edited(target.name);

  return (
    <form noValidate onSubmit={submit} onChange={onChange} {...rest}>
      <FaultsContext value={faults}>
        <EditedContext value={edited}>{children}</EditedContext>
      </FaultsContext>
    </form>
  );
}

type Control = HTMLInputElement | HTMLTextAreaElement;
const isControl = (element: EventTarget): element is Control =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement;
