import { createContext, type ReactNode, type Ref, use } from 'react';
import { classes } from '../shared/kit/classes.js';

/** How many cards stand around an element. */
export const Depth = createContext(0);

/** Around whatever stands for itself. Out of sight it is neither laid out nor painted, which takes longer than to make it. */
export const frame =
  'rounded-lg border border-line bg-raised p-4 [--ground:var(--color-raised)] [contain-intrinsic-height:auto_400px] [content-visibility:auto]';

export const Title = ({ children }: { children: ReactNode }) => {
  const depth = use(Depth);
  const Heading = `h${Math.min(3 + depth, 6)}` as 'h3';
  return (
    <Heading className={classes('font-semibold text-balance wrap-anywhere', depth === 0 && 'text-lg')}>
      {children}
    </Heading>
  );
};

interface Props {
  ref?: Ref<HTMLElement>;
  /** Its accessible name. */
  name: string;
  title?: string | undefined;
  /** Above the title, what it is. */
  caption?: string;
  /** Beside the title. */
  aside?: ReactNode;
  /** The panel holds a drawing or a table, which needs room. */
  isWide?: boolean;
  /** A drawing with its caption. */
  isFigure?: boolean;
  /** The panel holds nothing but controls, for which paper has no use. */
  isControl?: boolean;
  children: ReactNode;
}

/** An element with a name of its own. It has a frame, unless a card around it has one. */
export function Panel({ ref, name, title, caption, aside, isWide, isFigure, isControl, children }: Props) {
  const isFramed = use(Depth) === 0;
  const [Frame, Header] = isFigure ? (['figure', 'figcaption'] as const) : (['section', 'header'] as const);
  return (
    <Frame
      ref={ref}
      aria-label={name}
      data-wide={isWide || isFigure || undefined}
      className={classes(
        'grid min-w-0 grid-cols-1 content-start wrap-anywhere print:flex print:flex-col print:not-has-[:is(table,[data-sheet]~[data-sheet])]:break-inside-avoid',
        isFigure ? 'gap-2' : 'gap-3',
        isFramed && frame,
        isControl && 'print:hidden',
      )}
    >
      {(title || aside) && (
        <Header className="flex flex-wrap items-center gap-x-3 gap-y-1 print:break-after-avoid">
          <div className="min-w-0 grow basis-48">
            {caption && <p className="text-xs text-ink-3">{caption}</p>}
            {title && <Title>{title}</Title>}
          </div>
          {aside}
        </Header>
      )}
      {children}
    </Frame>
  );
}
