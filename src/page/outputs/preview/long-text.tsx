import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { splitBlocks } from '../../shared/markdown/blocks.js';
import { Markdown } from '../../shared/markdown/markdown.js';
import { fitTables } from './fit-tables.js';

/** Takes the browser a moment to draw. */
const PART_CHARS = 20_000;
/** A longer block, such as a list of thousands of items, would hold the window for seconds. */
const MAX_BLOCK_CHARS = 5 * PART_CHARS;

interface Props {
  text: string;
}

export const LongMarkdown = ({ text }: Props) => (
  <div ref={fitTables}>
    <Growing parts={useMemo(() => gathered(splitBlocks(text)), [text])}>
      {(part) => (part.length > MAX_BLOCK_CHARS ? <PlainText text={part} /> : <Markdown text={part} />)}
    </Growing>
  </div>
);

export const LongPlainText = ({ text }: Props) => (
  <Growing parts={useMemo(() => gathered(text.split(/(?<=\n)/)), [text])}>
    {(part) => <PlainText text={part} />}
  </Growing>
);

const PlainText = ({ text }: Props) => (
  <pre className="font-mono text-xs wrap-anywhere whitespace-pre-wrap">{text}</pre>
);

interface GrowingProps {
  parts: readonly string[];
  children: (part: string) => ReactNode;
}

/** Draws the beginning, each further part when somebody has come to the end of those before it, and all for paper. */
function Growing({ parts, children }: GrowingProps) {
  const [count, setCount] = useState(1);
  useEffect(() => {
    const drawAll = () => flushSync(() => setCount(parts.length));
    addEventListener('beforeprint', drawAll, { capture: true }); // before anybody measures
    return () => removeEventListener('beforeprint', drawAll, { capture: true });
  }, [parts]);
  const atEnd = (mark: HTMLElement | null) => {
    if (!mark) return;
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && setCount(count + 1));
    observer.observe(mark);
    return () => observer.disconnect();
  };
  return (
    <div className="grid grid-cols-1">
      {parts.slice(0, count).map((part, index) => (
        <div key={index}>{children(part)}</div>
      ))}
      {count < parts.length && <span key={count} ref={atEnd} className="h-px" />}
    </div>
  );
}

/** Joins neighbours until each part is worth drawing by itself. */
function gathered(pieces: readonly string[]): string[] {
  const parts: string[] = [];
  let part = '';
  for (const piece of pieces) {
    if (part && part.length + piece.length > PART_CHARS) {
      parts.push(part);
      part = '';
    }
    part += piece;
  }
  return [...parts, part];
}
