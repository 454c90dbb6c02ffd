import { type ReactNode, useId } from 'react';

interface Props {
  title: string;
  hint?: string;
  /** Buttons beside the title. */
  actions?: ReactNode;
  /** It takes no input for now. */
  disabled?: boolean;
  children: ReactNode;
}

/** A subject of its own on a page, in a frame. */
export function Section({ title, hint, actions, disabled, children }: Props) {
  const id = useId();
  return (
    <section aria-labelledby={id} className="grid gap-3 rounded-lg border border-line bg-raised p-4">
      <header className="flex flex-wrap items-start gap-2">
        <div className="min-w-48 flex-1">
          <h2 id={id} className="text-lg font-semibold">
            {title}
          </h2>
          {hint && <p className="text-pretty text-ink-2">{hint}</p>}
        </div>
        {actions}
      </header>
      <fieldset role="presentation" disabled={disabled} className="contents">
        {children}
      </fieldset>
    </section>
  );
}
