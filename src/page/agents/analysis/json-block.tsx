import { useMemo } from 'react';
import { TextView } from '../../shared/kit/text-view.js';
import { pretty } from './figures.js';

interface Props {
  label: string;
  value: unknown;
}

const PART_LINES = 100;

/** Writes the text when it is drawn, so it belongs behind a title that opens it. The browser lays out what is in view. */
export function JsonBlock({ label, value }: Props) {
  const parts = useMemo(() => {
    const lines = pretty(value).split('\n');
    const count = Math.ceil(lines.length / PART_LINES);
    return Array.from({ length: count }, (_, part) =>
      lines.slice(part * PART_LINES, (part + 1) * PART_LINES).join('\n'),
    );
  }, [value]);
  return (
    <TextView label={label}>
      {parts.map((text, part) => (
        <p key={`${part}`} className="[contain-intrinsic-height:auto_1600px] [content-visibility:auto]">
          {text}
        </p>
      ))}
    </TextView>
  );
}
