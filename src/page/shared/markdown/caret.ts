interface Node {
  type: string;
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: Node[];
}

const isBlock = ({ tagName = '' }: Node): boolean =>
  /^(?:p|h\d|ul|ol|li|blockquote|pre|table|thead|tbody|tr|th|td)$/.test(tagName);

/**
 * Lets a caret stand behind the last word, however deep in lists or tables that is. No element of its own: it would take
 * marked text along when it goes.
 */
export const addCaret = () => (tree: Node) => {
  let end = tree;
  for (let last = lastElement(end); last && isBlock(last); last = lastElement(end)) end = last;
  const place = (end === tree || end.tagName === 'pre') && lastElement(end);
  const { properties = {} } = place || end;
  const { className } = properties;
  (place || end).properties = { ...properties, className: [className ?? [], 'markdown-caret'].flat() };
};

const lastElement = ({ children }: Node): Node | undefined => children?.findLast(({ type }) => type === 'element');
