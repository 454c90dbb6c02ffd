import { RE2JS } from 're2js';

const TOKEN = /\*\*\/|\*+|\?|\[!?\]?[^\]]*\]|\\.|[{},]|[^*?[\\{},]+|./gsu;

/**
 * Tells whether a path, its parts joined by "/", matches the pattern, or its last part alone does. "*" and "?" stay
 * within one part, "**" spans any number of them, "[a-z]" and "{one,other}" are alternatives.
 */
export function globMatcher(pattern: string): (path: string) => boolean {
  const expression = compileGlob(asTyped(pattern.replace(/^\.\//, '')));
  return (path) => {
    const typed = asTyped(path);
    return expression.testExact(typed) || expression.testExact(typed.slice(typed.lastIndexOf('/') + 1));
  };
}

/** A Mac keeps a letter and its accent apart in names, and puts narrow spaces into those of screenshots. */
const asTyped = (text: string): string => text.normalize('NFC').replace(/[\u00a0\u202f]/g, ' ');

/** For whole paths. Takes time linear in the length of the path, whatever the pattern. */
export function compileGlob(pattern: string, { braces = true } = {}): RE2JS {
  let depth = 0;
  const source = pattern.replace(TOKEN, (token) => {
    if (token === '**/') return '(?:.*/)?';
    if (token.startsWith('*')) return token.length > 1 ? '.*' : '[^/]*';
    if (token === '?') return '[^/]';
    if (/^\[.+\]$/s.test(token)) return token.replace(/^\[!/, '[^/').replace(/(?<=.)\[/gs, '\\[');
    if (token.startsWith('\\') && token.length > 1) return RE2JS.quote(token.slice(1));
    if (braces && token === '{') {
      depth += 1;
      return '(?:';
    }
    if (depth > 0 && token === '}') {
      depth -= 1;
      return ')';
    }
    if (depth > 0 && token === ',') return '|';
    return RE2JS.quote(token);
  });
  // A brace that is never closed stands for itself.
  return depth > 0 ? compileGlob(pattern, { braces: false }) : RE2JS.compile(source, RE2JS.DOTALL);
}
