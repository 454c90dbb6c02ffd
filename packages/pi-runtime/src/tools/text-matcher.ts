import { RE2JS } from 're2js';

const MAX_PROGRAM = 500;
/** Steps of the engine that take a tenth of a second or two: a line costs its length times the size of the program. */
const MAX_STEPS = 10_000_000;

export interface TextMatcher {
  test(line: string): boolean;
  /** Where the first match begins; only for lines that have one. */
  indexIn(line: string): number;
  /** In characters. A longer line would hold up everything else in the process. */
  readonly longestLine: number;
}

/** Takes time linear in the length of a line, whatever expression a model writes. */
export function textMatcher(pattern: string, options: { literal?: boolean; ignoreCase?: boolean } = {}): TextMatcher {
  const expression = compile(options.literal ? RE2JS.quote(pattern) : pattern, options.ignoreCase === true);
  return {
    test: (line) => expression.test(line),
    indexIn: (line) => {
      const match = expression.matcher(line);
      return match.find() ? match.start() : 0;
    },
    longestLine: Math.floor(MAX_STEPS / expression.programSize()),
  };
}

function compile(source: string, ignoreCase: boolean): RE2JS {
  const flags = RE2JS.LOOKBEHINDS | (ignoreCase ? RE2JS.CASE_INSENSITIVE : 0);
  let expression: RE2JS;
  try {
    expression = RE2JS.compile(RE2JS.translateRegExp(source), flags);
  } catch (error) {
    const reason = error instanceof Error ? error.message.replace('error parsing regexp: ', '') : String(error);
    throw new Error(
      `The expression can't be used: ${reason}. Lookahead and backreferences are not supported; set literal to search for plain text.`,
      { cause: error },
    );
  }
  if (expression.programSize() > MAX_PROGRAM) throw new Error('The expression is too large. Use smaller repetitions.');
  return expression;
}
