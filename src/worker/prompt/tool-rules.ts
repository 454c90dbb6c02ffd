/** How our texts speak of a tool, and the tool that it takes. */
const mentions: readonly (readonly [RegExp, tool: string])[] = [
  [/\b(ruruvevev|voprascli)\b|\b(agents|connections|guides|ontology|output|resources|syslog)\.[a-z*]/, 'ruruvevev'],
  [/\brender_ui\b/, 'render_ui'],
  [/\bwrite tool\b/, 'write'],
  [/\bbash commands\b/, 'bash'],
];

/** The sentences that make sense in a session with these tools. A model calls whatever it has read of. */
export const rulesFor = (tools: ReadonlySet<string>, sentences: readonly string[]): string[] =>
  sentences.filter((sentence) => mentions.every(([mention, tool]) => !mention.test(sentence) || tools.has(tool)));
