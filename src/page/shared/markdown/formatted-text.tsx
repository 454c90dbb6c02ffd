import { memo } from 'react';
import ReactMarkdown, { type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { splitBlocks } from './blocks.js';
import { addCaret } from './caret.js';
import { CodeBlock } from './code-block.js';
import { isTooDeep } from './depth.js';
import { dropJoiners, easeEmphasis } from './emphasis.js';
import { ExternalLink } from './external-link.js';
import { MarkdownImage } from './markdown-image.js';
import { PlainText } from './plain-text.js';
import { chooseSides } from './sides.js';
import { nameTasks } from './tasks.js';
import { finishBlock } from './unfinished.js';

interface Props {
  text: string;
  isGrowing: boolean;
}

/** The blocks of a text. HTML in it is shown as text. */
export const FormattedText = memo(({ text, isGrowing }: Props) => {
  const blocks = splitBlocks(text);
  return blocks.map((block, index) => (
    <Block key={index} text={block} isGrowing={isGrowing && index === blocks.length - 1} />
  ));
});

/** Parsed once, unless it grows. */
const Block = memo(({ text, isGrowing }: Props) => {
  if (isTooDeep(text)) return <PlainText text={text} />;
  return (
    <ReactMarkdown
      remarkPlugins={remarkPlugins}
      rehypePlugins={isGrowing ? growingPlugins : finishedPlugins}
      components={components}
      urlTransform={keepAddress}
    >
      {easeEmphasis(isGrowing ? finishBlock(text) : text)}
    </ReactMarkdown>
  );
});

const remarkPlugins = [remarkGfm];
const finishedPlugins = [dropJoiners, nameTasks, chooseSides];
const growingPlugins = [...finishedPlugins, addCaret];

/** Links and images judge their addresses themselves. */
const keepAddress = (address: string): string => address;

const components: Options['components'] = {
  a: ({ href, children }) => <ExternalLink href={href}>{children}</ExternalLink>,
  img: ({ src, alt }) => <MarkdownImage src={src} alt={alt} />,
  pre: ({ children }) => <CodeBlock>{children}</CodeBlock>,
  table: ({ children, dir }) => (
    <div className="overflow-x-auto print:overflow-visible">
      <table dir={dir}>{children}</table>
    </div>
  ),
};
