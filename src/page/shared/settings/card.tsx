import { type ReactNode, use } from 'react';
import { classes } from '../kit/classes.js';
import { t } from '../language/translate.js';
import { CategoryContext } from './settings-navigation.js';

interface Props {
  title: string;
  description?: string;
  /** Says at its end how things stand. */
  badge?: ReactNode;
  children: ReactNode;
}

/** One subject of a category, with a line above every one but the first. */
export function Card({ title, description, badge, children }: Props) {
  const category = use(CategoryContext);
  const isRepeated = category && t(category.label) === title; // the category's heading stands right above
  return (
    <section
      aria-label={title}
      className={classes(
        'grid gap-4 border-line not-first:mt-6 not-first:border-t not-first:pt-6',
        !isRepeated && 'first:mt-4',
      )}
    >
      <header className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          {!isRepeated && <h3 className="font-semibold">{title}</h3>}
          {description && <p className="text-pretty text-ink-2">{description}</p>}
        </div>
        {badge && <div className={isRepeated ? '-mt-5' : undefined}>{badge}</div>}
      </header>
      {children}
    </section>
  );
}
