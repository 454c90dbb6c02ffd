import './markdown.css';
import { lazy, Suspense } from 'react';
import { Boundary } from '../kit/boundary.js';
import { PlainText } from './plain-text.js';

// Most of what a conversation loads is the parser. It comes beside the first one, which need not wait for it.
const parser = import('./formatted-text.js');
const FormattedText = lazy(async () => ({ default: (await parser).FormattedText }));

interface Props {
  text: string;
  /** More is to come: it ends with a caret, and nothing that is shown changes when the rest arrives. */
  isGrowing?: boolean;
}

/** Shows what an agent has written. */
export const Markdown = ({ text, isGrowing = false }: Props) => (
  <div className="markdown" dir="auto">
    <Boundary instead={<PlainText text={text} />}>
      <Suspense fallback={<p className="invisible whitespace-pre-wrap">{text}</p>}>
        <FormattedText text={text} isGrowing={isGrowing} />
      </Suspense>
    </Boundary>
  </div>
);
