import { type ReactNode, useId } from 'react';

interface Props {
  title: string;
  hint?: string;
  /** It takes no input for now. */
  disabled?: boolean;
  children: ReactNode;
}

/** One step of several that stand below each other. */
export function Step({ title, hint, disabled, children }: Props) {
  const id = useId();
  return (
    <section aria-labelledby={id} className="grid gap-3 rounded-lg border border-line bg-raised p-4">
      <header className="grid gap-0.5">
        <h2 id={id} className="text-lg font-semibold">
          {title}
        </h2>
        {hint && <p className="text-pretty text-ink-2">{hint}</p>}
      </header>
      <fieldset role="presentation" disabled={disabled} className="contents">
        {children}
      </fieldset>
    </section>
  );
}
