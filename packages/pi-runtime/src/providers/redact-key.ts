const REDACTED = '[redacted]';
const MASK = /\*+|•+|…|\.{3,}|x{4,}/i;

/** Providers echo the key that they refuse: whole, escaped, or with its middle hidden. None of it may be shown. */
export function redactKey(text: string, key = ''): string {
  const general = text
    .replace(/\bBearer\s+[\w.~+/=-]+/gi, `Bearer ${REDACTED}`)
    .replace(/\b(?:sk|pk|gsk|rk|xai|csk|fw)[-_][\w*•….-]{6,}/g, REDACTED);
  if (key.length < 4) return general;
  const written = [key, JSON.stringify(key).slice(1, -1), encodeURIComponent(key)];
  const whole = written.reduce((rest, form) => rest.replaceAll(form, REDACTED), general);
  return whole.replace(/[^\s"'`,;:()[\]{}<>=]+/g, (word) => (showsPartOf(word, key) ? REDACTED : word));
}

function showsPartOf(word: string, key: string): boolean {
  const pieces = word.split(MASK).map((piece) => piece.replace(/\.+$/, ''));
  if (pieces.some((piece) => piece.length >= 8 && key.includes(piece))) return true;
  const [first = '', last = ''] = pieces.length > 1 ? [pieces[0], pieces.at(-1)] : [];
  return (first.length >= 2 && key.startsWith(first)) || (last.length >= 2 && key.endsWith(last));
}
