interface Node {
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: Node[];
}

/** Lists, quotes and tables begin on the side on which their writing does; style sheets can't tell that of a whole. */
export const chooseSides = () => (tree: Node) => {
  for (const node of tree.children ?? []) {
    if (/^(ul|ol|blockquote|table)$/.test(node.tagName ?? '')) node.properties = { ...node.properties, dir: 'auto' };
  }
};
