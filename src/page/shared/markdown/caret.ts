interface Node {
  type: string;
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: Node[];
}

const isBlock = ({ tagName = '' }: Node): boolean =>
  /^(?:p|h\d|ul|ol|li|blockquote|pre|table|thead|tbody|tr|th|td)$/.test(tagName);

/** Puts a caret behind the last word, however deep in lists or tables that stands. */
export const addCaret = () => (tree: Node) => {
  let end = tree;
  for (let last = lastElement(end); last && isBlock(last); last = lastElement(end)) end = last;
  const properties = { className: ['markdown-caret'] };
  end.children?.push({ type: 'element', tagName: 'span', properties, children: [] });
};

const lastElement = ({ children }: Node): Node | undefined => children?.findLast(({ type }) => type === 'element');
