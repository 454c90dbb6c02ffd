/** Node's `util.inspect.custom`, by which `console.error` asks an error how it wants to be shown. */
export const shownAs: unique symbol = Symbol.for('nodejs.util.inspect.custom');

const causeOf = (error: Error): Error | undefined => (error.cause instanceof Error ? error.cause : undefined);

/**
 * How a failure that was foreseen stands in the log: on one line, with what has led to it. Only where that is a fault of the
 * program itself, which has no code, its stack follows.
 */
export function errorLine(error: Error): string {
  const said = [`${error.name}: ${error.message}`];
  let first = error;
  for (let cause = causeOf(error); cause; cause = causeOf(cause)) {
    first = cause;
    const { message } = cause;
    if (!said.some((text) => text.includes(message))) said.push(message);
  }
  const isForeseen = first === error || 'code' in first;
  return isForeseen ? said.join(' ← ') : `${said.join(' ← ')}\n${first.stack}`;
}
