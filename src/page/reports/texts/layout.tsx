import { type ReactNode, use } from 'react';
import { classes } from '../../shared/kit/classes.js';
import { Depth, frame, Title } from '../panel.js';
import type { PropsOf } from '../props-of.js';

const directions = {
  vertical: 'grid grid-cols-1 print:flex print:flex-col',
  horizontal: 'flex flex-wrap *:min-w-0 *:grow *:basis-50 *:data-wide:basis-110',
  grid: 'grid print:*:break-inside-avoid',
} as const;
/** Charts of several series are cut where they are narrower than 480 pixels. */
const columnClasses = [
  '',
  '',
  '@min-[601px]:not-has-data-chart:grid-cols-2 @min-[1000px]:grid-cols-2',
  '@min-[601px]:not-has-data-chart:grid-cols-3 @min-[1000px]:has-data-chart:grid-cols-2 @min-[1500px]:grid-cols-3',
  '@min-[601px]:not-has-data-chart:grid-cols-4 @min-[1000px]:has-data-chart:grid-cols-2 @min-[2000px]:grid-cols-4',
];

export const Stack = ({
  direction = 'vertical',
  columns = 2,
  children,
}: PropsOf<'Stack'> & { children?: ReactNode }) => (
  <div
    className={classes(
      'min-w-0 *:min-w-0',
      use(Depth) === 0 ? 'gap-3' : 'gap-x-6 gap-y-4', // within a card, no frames keep them apart
      directions[direction],
      direction === 'grid' && `grid-cols-1 ${columnClasses[columns]}`,
    )}
  >
    {children}
  </div>
);

export const ReportCard = ({ title, description, children }: PropsOf<'ReportCard'> & { children?: ReactNode }) => {
  const depth = use(Depth);
  return (
    <section
      aria-label={title}
      data-wide
      className={classes(
        'grid min-w-0 grid-cols-1 content-start gap-4 print:flex print:flex-col',
        depth === 0 && frame,
        depth > 0 && 'border-s-2 border-line ps-4',
      )}
    >
      <header className="grid gap-1">
        <Title>{title}</Title>
        {description && (
          <p className="max-w-160 text-pretty wrap-anywhere whitespace-pre-line text-ink-2">{description}</p>
        )}
      </header>
      <Depth value={depth + 1}>{children}</Depth>
    </section>
  );
};
