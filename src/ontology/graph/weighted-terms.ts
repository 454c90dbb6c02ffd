/**
 * Adds up the weights of the terms that a text contains, each once. It goes through the text a single time, however many
 * terms there are: a long request has hundreds of them, and each thing of the graph is looked through for all. Texts are
 * in UTF-8, which has few different bytes, while Chinese has thousands of letters.
 */
export function weightedTerms(terms: ReadonlyMap<string, number>): (text: Uint8Array) => number {
  const words = [...terms.keys()].map((word) => Buffer.from(word));
  const weights = [...terms.values()];
  const letters = new Uint8Array(256); // 0 is every byte that no term has
  let width = 1;
  for (const word of words) for (const letter of word) letters[letter] ||= width++;

  // Each state is the beginning of a term, and `next` the longest beginning that a text ends with after one more letter.
  const size = words.reduce((sum, { length }) => sum + length, 1);
  const next = new Int32Array(size * width);
  const wordAt = new Int32Array(size).fill(NONE);
  let states = 1;
  words.forEach((word, index) => {
    let state = 0;
    for (const letter of word) {
      const step = state * width + (letters[letter] as number);
      next[step] ||= states++;
      state = next[step] as number;
    }
    wordAt[state] = index;
  });

  // Where a term does not go on, its end may be the beginning of another. `ended` is the longest term that ends in a state.
  const fallback = new Int32Array(size);
  const ended = new Int32Array(size);
  const order = [0];
  for (const state of order) {
    ended[state] = wordAt[state] === NONE ? (ended[fallback[state] as number] as number) : state;
    for (let letter = 1; letter < width; letter++) {
      const step = state * width + letter;
      const fallen = state === 0 ? 0 : (next[(fallback[state] as number) * width + letter] as number);
      const to = next[step] as number;
      if (to === 0) next[step] = fallen;
      else {
        fallback[to] = fallen;
        order.push(to);
      }
    }
  }

  const lastSeen = new Int32Array(words.length);
  let texts = 0;
  return (text) => {
    texts++;
    let state = 0;
    let sum = 0;
    for (let at = 0; at < text.length; at++) {
      state = next[state * width + (letters[text[at] as number] as number)] as number;
      for (let end = ended[state] as number; end !== 0; end = ended[fallback[end] as number] as number) {
        const word = wordAt[end] as number;
        if (lastSeen[word] !== texts) sum += weights[word] as number;
        lastSeen[word] = texts;
      }
    }
    return sum;
  };
}

const NONE = -1;
