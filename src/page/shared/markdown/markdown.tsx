import './markdown.css';
import { useEffect, useState } from 'react';
import { Boundary } from '../kit/boundary.js';
import { PlainText } from './plain-text.js';

type Module = typeof import('./formatted-text.js');

// Most of what a conversation loads is the parser. It comes beside the first one, which need not wait for it.
const parser = import('./formatted-text.js');
let loaded: Module | undefined;
parser.then(
  (module) => {
    loaded = module;
  },
  () => {}, // who shows a text says so
);

interface Props {
  text: string;
  /** More is to come: it ends with a caret, and nothing that is shown changes when the rest arrives. */
  isGrowing?: boolean;
}

/** Shows what an agent has written. */
export const Markdown = (props: Props) => (
  <div className="markdown" dir="auto">
    <Boundary instead={<PlainText text={props.text} />}>
      <Parsed {...props} />
    </Boundary>
  </div>
);

/** Without `Suspense`, which shows a text a third of a second later when it has just shown another. */
function Parsed({ text, isGrowing = false }: Props) {
  const [module, setModule] = useState(loaded);
  useEffect(() => {
    const fail = (error: unknown) =>
      setModule(() => {
        throw error;
      });
    if (!module) parser.then(setModule, fail);
  }, [module]);
  if (!module) return <p className="invisible whitespace-pre-wrap">{text}</p>;
  return <module.FormattedText text={text} isGrowing={isGrowing} />;
}
