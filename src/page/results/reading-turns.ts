const AT_ONCE = 3;

interface Reader {
  isInView: () => boolean;
  begin: () => void;
}

const waiting = new Set<Reader>();
let reading = 0;

/**
 * A conversation can hold many cards. A few of the page are read at a time: first those that somebody sees, then the
 * latest.
 */
export async function inTurn<Result>(isInView: () => boolean, read: () => Promise<Result>): Promise<Result> {
  await new Promise<void>((begin) => {
    waiting.add({ isInView, begin });
    queueMicrotask(next); // when all cards that are drawn together have come
  });
  try {
    return await read();
  } finally {
    reading--;
    next();
  }
}

function next(): void {
  while (reading < AT_ONCE && waiting.size > 0) {
    const readers = [...waiting];
    const reader = readers.find(({ isInView }) => isInView()) ?? (readers.at(-1) as Reader);
    waiting.delete(reader);
    reading++;
    reader.begin();
  }
}
