const joiner = '\u2060';

/**
 * Emphasis that begins or ends with a punctuation mark needs a blank outside it, by the rules of Markdown. Chinese has
 * none, and would show the asterisks of **注意：**請. A joiner without width between the two is no punctuation mark.
 */
export const easeEmphasis = (text: string): string =>
  text.replace(/(`+)[^`][\s\S]*?\1|(\*\*?)(?=[^\s*])([^*\n]*[^\s*])\2/g, (whole, _code, marks?: string, inner = '') =>
    marks && /^\p{P}|\p{P}$/u.test(inner) ? `${marks}${joiner}${inner}${joiner}${marks}` : whole,
  );

interface Node {
  value?: string;
  children?: Node[];
}

/** Takes the joiners out again once the text is parsed, so that nobody copies them. */
export const dropJoiners = () => (tree: Node) => {
  if (tree.value?.includes(joiner)) tree.value = tree.value.replaceAll(joiner, '');
  tree.children?.forEach(dropJoiners());
};
