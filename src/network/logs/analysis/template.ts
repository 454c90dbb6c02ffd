/** What varies from one message to the next, in the order in which it is looked for. */
const varying: readonly [string, RegExp][] = [
  ['<text>', /"[^"]*"|(?<!\w)'[^']*'(?!\w)/g],
  ['<mac>', /(?<![\w:-])[\da-f]{2}(?:[:-][\da-f]{2}){5,}(?![\w:-])/gi], // firewalls write several as one
  [
    '<time>',
    /\b\d{4}[-/]\d\d[-/]\d\d(?:[T ]\d\d:\d\d(?::\d\d(?:[.,]\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?(?!\w)|\b\d\d?:\d\d:\d\d(?:[.,]\d+)?(?![\w:])/g,
  ],
  ['<ip>', /(?<![\w.])\d{1,3}(?:\.\d{1,3}){3}(?!\.?\w)|(?<![\w:])(?:[\da-f]{0,4}:){2,7}[\da-f]{0,4}(?![\w:])/gi],
  ['<hex>', /\b(?:0x[\da-f]+|(?=[a-f]*\d)(?=\d*[a-f])[\da-f]{8,})\b/gi],
  ['<n>', /\d+/g],
];

/** The form that the message shares with others like it. */
export const templateOf = (message: string): string =>
  varying.reduce((text, [name, pattern]) => text.replace(pattern, name), message);
