import { memo, useRef } from 'react';
import { GrowingText } from './growing-text.js';
import { GrownText } from './grown-text.js';
import { WholeText } from './whole-text.js';

interface Props {
  text: string;
  isGrowing: boolean;
}

/** A text with its Markdown drawn. HTML in it is shown as text. */
export const FormattedText = memo(({ text, isGrowing }: Props) => {
  const grown = useRef<GrowingText>(undefined);
  if (isGrowing) grown.current ??= new GrowingText();
  // What has grown stays as it was drawn.
  return grown.current ? (
    <GrownText source={grown.current} text={text} isGrowing={isGrowing} />
  ) : (
    <WholeText text={text} />
  );
});
