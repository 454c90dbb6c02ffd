import { Fragment, memo } from 'react';
import ReactMarkdown from 'react-markdown';
import { addCaret } from './caret.js';
import { contentOf } from './content-of.js';
import type { Block, GrowingText } from './growing-text.js';
import type { Node } from './parse.js';
import { drawing, finishedPlugins, Table, WholeText } from './whole-text.js';

interface Props {
  source: GrowingText;
  text: string;
  isGrowing: boolean;
}

/** Looks like `WholeText`, and draws only what has changed. */
export function GrownText({ source, text, isGrowing }: Props) {
  const blocks = source.read(text, isGrowing);
  return blocks.map((block, index) => (
    <Fragment key={index}>
      {index > 0 && '\n'}
      <GrownBlock block={block} definitions={source.definitions} isGrowing={isGrowing && index === blocks.length - 1} />
    </Fragment>
  ));
}

interface PartProps {
  /** The definitions of the links that are used in the block. */
  definitions: readonly Node[];
  /** The block ends with a caret. */
  isGrowing: boolean;
}

/** Of a list or a table, only the parts that have changed are drawn again. */
const GrownBlock = memo(({ block, isGrowing, ...props }: PartProps & { block: Block }) => {
  const [first] = block;
  if (!first) return null;
  const { type, value = '', ordered, start, children: begun = [] } = first;
  if (type === 'unread') return <WholeText text={value} />;
  const parts = (more: Pick<PartOf, 'inside' | 'isLoose'>) =>
    block.map((node, index) => (
      <Part key={index} {...props} {...more} node={node} isGrowing={isGrowing && index === block.length - 1} />
    ));
  if (type === 'list') {
    const items = block.flatMap(({ children = [] }) => children);
    const isLoose = [...block, ...items].some(({ spread }) => spread);
    const className = items.some(({ checked }) => typeof checked === 'boolean') ? 'contains-task-list' : undefined;
    return ordered ? (
      <ol start={start === 1 ? undefined : (start ?? undefined)} className={className} dir="auto">
        {parts({ inside: 'ol', isLoose })}
      </ol>
    ) : (
      <ul className={className} dir="auto">
        {parts({ inside: 'ul', isLoose })}
      </ul>
    );
  }
  if (type === 'table') {
    const hasRows = begun.length > 1;
    return (
      <Table dir="auto">
        <thead>
          <Part {...props} node={first} inside="thead" isGrowing={isGrowing && !hasRows} />
        </thead>
        {hasRows && <tbody>{parts({ inside: 'tbody' })}</tbody>}
      </Table>
    );
  }
  return parts({});
});

interface PartOf extends PartProps {
  node: Node;
  /** The element of which only the content is wanted. */
  inside?: string;
  /** Of a list: there are blank lines somewhere in it. */
  isLoose?: boolean;
}

const Part = memo(({ node, definitions, isGrowing, inside, isLoose }: PartOf) => {
  const parsed =
    node.type === 'root' ? (node.children ?? []) : [isLoose === undefined ? node : { ...node, spread: isLoose }];
  const tree = () => () => ({ type: 'root', children: [...definitions, ...parsed] });
  const plugins = [...finishedPlugins, ...(inside ? [contentOf(inside)] : []), ...(isGrowing ? [addCaret] : [])];
  return <ReactMarkdown {...drawing} remarkPlugins={[tree]} rehypePlugins={plugins} />;
});
