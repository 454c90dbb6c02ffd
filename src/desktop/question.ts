import { cutText } from '../kernel/text.js';
import type { Question as Dialog } from '../platform/desktop.js';
import type { HostTexts, Times } from './texts.js';

/** What an agent asks for that only the user can allow. */
export interface Question {
  readonly kind: keyof HostTexts['wishes'];
  /** The agent that asks. */
  readonly asker: string;
  /** Whom or what it is about. */
  readonly name: string;
  /** What the user would allow, word for word. */
  readonly text: string;
  /** When and how often. */
  readonly times?: Times;
  /**
   * What a new agent is told besides, or what the user has written or allowed before. It can be longer than any dialog, and is
   * shown as far as there is room.
   */
  readonly instructions?: string;
}

/** So many lines fit into every dialog, and so many Latin letters into a line. Others are wider, and have more bytes. */
const MAX_LINES = 20;
const LINE_BYTES = 56;

/** What nobody sees, what turns others around or covers them, and what is wider than a screen. */
const unreadable = [
  /[^\P{C}\t\r\n\u200c\u200d]|[^\P{Default_Ignorable_Code_Point}\p{Variation_Selector}\u200c\u200d]/u,
  /[\u2028\u2029\u2800]|\p{Mn}{9}|[\u2e3a\u2e3b\ufdfd\p{Script=Cuneiform}]/u,
  // A few joiners and selectors belong to letters and emoji, none to ASCII alone.
  /(?:\u200c|\u200d|\p{Variation_Selector}){3}|[!-~](?:\u200c|\u200d|\p{Variation_Selector})(?![^\s!-~])/u,
];

/** Whether a dialog shows the text whole, and all as it is. */
export const isReadable = ({ text, times, instructions = '' }: Question): boolean =>
  !unreadable.some((signs) => signs.test(`${text}\n${instructions}`)) &&
  linesOf(text).length + (times ? 1 : 0) <= MAX_LINES;

/** What people paste is full of signs that nobody sees. */
export const visibleOf = (text: string): string =>
  text.replace(/[^\P{C}\t\r\n]|[\u2028\u2029\u2800\p{Default_Ignorable_Code_Point}]/gu, '');

/** The application's own words stand before those of agents, whose lines are marked, so that these can't pass for them. */
export function dialogOf(question: Question, title: string, texts: HostTexts): Dialog {
  const { kind, asker, name, text, times, instructions = '' } = question;
  const { asks, rest, accept, cancel } = texts.wishing;
  const lines = linesOf([text, times ? texts.wishing.times(times) : ''].filter((part) => part !== '').join('\n'));
  const told = linesOf(instructions.trim());
  const beginning = told.splice(0, Math.max(0, MAX_LINES - lines.length - 1));
  const hidden = told.join('').length;
  const quoted = [lines, beginning].flatMap((part) => part.join('\n') || []).join('\n\n');
  return {
    title,
    ...{ accept, cancel },
    message: withBreaks(texts.wishes[kind](label(name))),
    detail: `${withBreaks(asks(label(asker)))}\n\n${quoted.replace(/^/gm, '│\u00a0')}${hidden ? `\n${rest(hidden)}` : ''}`,
  };
}

/**
 * As a dialog shows them: it would break longer ones itself, and leave the rest without a mark. Many blanks or tabs would push
 * others out of sight, and some dialogs start a new line at each carriage return.
 */
const linesOf = (text: string): string[] =>
  text
    .replace(/\r\n?/g, '\n')
    .replace(/[^\S\n]/g, ' ')
    .replace(/ {9,}/g, ' '.repeat(8))
    .split('\n')
    .flatMap(brokenLine);

/** Ends each part behind a word, if there is one. */
function brokenLine(line: string): string[] {
  const parts: string[] = [];
  for (let start = 0; ; ) {
    const part = cutText(line, { bytes: LINE_BYTES }, start);
    if (start + part.length === line.length) return [...parts, part];
    const length = part.lastIndexOf(' ') + 1 || part.length;
    parts.push(part.slice(0, length).trimEnd());
    start += length;
  }
}

/** Stands in quotation marks, and can't end them. */
const label = (name: string): string =>
  name.replace(/[“”「」\u2800\p{C}\p{Z}\p{Default_Ignorable_Code_Point}]+/gu, ' ').trim();

/** Dialogs cut off what they can't break, or grow beyond the screen with it. */
const withBreaks = (text: string): string => text.replace(/[^\s\p{Ideographic}]{55}(?=[^\s\p{Ideographic}])/gu, '$&\n');
