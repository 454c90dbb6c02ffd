interface Node {
  type: string;
  tagName?: string;
  children?: Node[];
}

/** Takes the elements out of the first one of that name, and leaves everything else away. */
export const contentOf = (tagName: string) => () => (tree: Node) => ({
  ...tree,
  children: find(tree, tagName)?.children?.filter(({ type }) => type === 'element') ?? [],
});

function find(node: Node, tagName: string): Node | undefined {
  if (node.tagName === tagName) return node;
  for (const child of node.children ?? []) {
    const found = find(child, tagName);
    if (found) return found;
  }
  return undefined;
}
