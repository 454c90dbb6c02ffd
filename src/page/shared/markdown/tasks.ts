interface Node {
  value?: string;
  tagName?: string;
  properties?: Record<string, unknown>;
  children?: Node[];
}

/** Names each box of a list of tasks after the text beside it, without the tasks below that. */
export const nameTasks = () => (tree: Node) => {
  for (const node of tree.children ?? []) {
    const box = node.tagName === 'li' ? boxIn(node) : undefined;
    if (box) box.properties = { ...box.properties, ariaLabel: textOf(node).trim() };
    nameTasks()(node);
  }
};

/** The box of a task. One of several paragraphs has it in the first. */
function boxIn({ children = [] }: Node): Node | undefined {
  const [first] = children.filter(({ tagName }) => tagName);
  return first?.tagName === 'p' ? boxIn(first) : first?.tagName === 'input' ? first : undefined;
}

const textOf = ({ value = '', tagName = '', children = [] }: Node): string =>
  /^[uo]l$/.test(tagName) ? '' : value + children.map(textOf).join('');
