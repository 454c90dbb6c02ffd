import { type ReactNode, useId } from 'react';

interface Props {
  title: string;
  /** Its accessible name, where the title alone says too little. */
  name?: string;
  hint?: string;
  /** Buttons beside the title. */
  actions?: ReactNode;
  /** The section takes no input for now. */
  disabled?: boolean;
  children: ReactNode;
}

/** A subject of its own on a page, in a frame. Inside another one it stands without. */
export function Section({ title, name, hint, actions, disabled, children }: Props) {
  const id = useId();
  return (
    <section
      {...(name ? { 'aria-label': name } : { 'aria-labelledby': id })}
      data-section
      className="grid grid-cols-1 gap-3 rounded-lg border border-line bg-raised p-4 in-data-section:rounded-none in-data-section:border-0 in-data-section:bg-transparent in-data-section:p-0"
    >
      <header className="flex flex-wrap items-start gap-2">
        <div className="min-w-48 flex-1 wrap-anywhere">
          <h2 id={id} className="line-clamp-3 text-lg font-semibold in-[[data-section]_[data-section]]:text-sm">
            {title}
          </h2>
          {hint && <p className="text-pretty text-ink-2">{hint}</p>}
        </div>
        {actions && <div className="-mt-1 flex flex-wrap gap-2">{actions}</div>}
      </header>
      <fieldset role="presentation" disabled={disabled} className="contents">
        {children}
      </fieldset>
    </section>
  );
}
