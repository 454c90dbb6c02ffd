import { type ReactNode, type SyntheticEvent, use, useState } from 'react';
import { createPortal } from 'react-dom';
import { LayerPlace } from '../shared/kit/layer-place.js';

const HALF_WIDTH = 160;
const ROOM_ABOVE = 160;

interface Hint {
  text: string;
  box: DOMRect;
}

/** Below the pointer, or with the focus, whatever has a `data-hint` shows it. A drawing needs nothing else for it. */
export function Hints({ children }: { children: ReactNode }) {
  const [hint, setHint] = useState<Hint>();
  const show = ({ target }: SyntheticEvent) => {
    const about = (target as Element).closest<HTMLElement | SVGElement>('[data-hint]');
    setHint(about?.dataset.hint ? { text: about.dataset.hint, box: about.getBoundingClientRect() } : undefined);
  };
  const hide = () => setHint(undefined);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what has a hint says the same in its name or beside it
    <div className="contents" onPointerOver={show} onPointerLeave={hide} onFocus={show} onBlur={hide}>
      {children}
      {hint && createPortal(<Bubble {...hint} />, use(LayerPlace) ?? document.body)}
    </div>
  );
}

function Bubble({ text, box }: Hint) {
  const middle = Math.min(Math.max(box.left + box.width / 2, HALF_WIDTH + 8), window.innerWidth - HALF_WIDTH - 8);
  const isAbove = box.top > ROOM_ABOVE;
  const [title, ...lines] = text.split('; ');
  return (
    <div
      role="tooltip"
      className="pointer-events-none fixed z-50 w-max max-w-80 animate-menu rounded-md bg-ink px-2.5 py-1.5 text-xs wrap-anywhere text-surface"
      style={{
        left: middle,
        top: isAbove ? box.top - 6 : box.bottom + 6,
        translate: isAbove ? '-50% -100%' : '-50% 0',
      }}
    >
      <p className="font-semibold">{title}</p>
      {lines.map((line, index) => (
        <p key={index} className="tabular-nums">
          {line}
        </p>
      ))}
    </div>
  );
}
