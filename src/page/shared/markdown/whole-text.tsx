import type { ReactNode } from 'react';
import ReactMarkdown, { type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { CodeBlock } from './code-block.js';
import { isTooDeep } from './depth.js';
import { dropJoiners, easeEmphasis } from './emphasis.js';
import { ExternalLink } from './external-link.js';
import { MarkdownImage } from './markdown-image.js';
import { PlainText } from './plain-text.js';
import { chooseSides } from './sides.js';
import { nameTasks } from './tasks.js';

/** What lies too deep for the parser stands there as it was written, and the rest around it. */
export function WholeText({ text }: { text: string }) {
  const parts = isTooDeep(text) ? text.split(/(?<=\n[ \t]*\n)(?=\S)/) : [text];
  return parts.map((part, index) =>
    isTooDeep(part) ? (
      <PlainText key={index} text={part} />
    ) : (
      <ReactMarkdown key={index} {...drawing} remarkPlugins={[remarkGfm]}>
        {easeEmphasis(part)}
      </ReactMarkdown>
    ),
  );
}

export const Table = ({ children, dir }: { children?: ReactNode; dir?: string | undefined }) => (
  <div className="overflow-x-auto print:overflow-visible">
    <table dir={dir}>{children}</table>
  </div>
);

export const finishedPlugins = [dropJoiners, nameTasks, chooseSides];

/** How every text looks. */
export const drawing: Options = {
  rehypePlugins: finishedPlugins,
  urlTransform: (address) => address, // links and images judge their addresses themselves
  components: {
    a: ({ href, children }) => <ExternalLink href={href}>{children}</ExternalLink>,
    img: ({ src, alt }) => <MarkdownImage src={src} alt={alt} />,
    pre: ({ children }) => <CodeBlock>{children}</CodeBlock>,
    table: ({ dir, children }) => <Table dir={dir}>{children}</Table>,
  },
};
