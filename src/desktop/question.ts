import type { Question as Dialog } from '../platform/desktop.js';
import type { HostTexts } from './texts.js';

/** What an agent asks for that only the user can allow. */
export interface Question {
  readonly kind: keyof HostTexts['wishes'];
  /** The agent that asks. */
  readonly asker: string;
  /** Whom or what it is about. */
  readonly name: string;
  /** What the user would allow, word for word. */
  readonly text: string;
  /** What a new agent is told besides. It can be longer than any dialog, and is shown as far as there is room. */
  readonly instructions?: string;
}

/** So many lines fit on small screens, and so many Latin letters into a line. Others are wider, and have more bytes. */
const MAX_LINES = 24;
const LINE_BYTES = 60;

/** Nobody sees these, or they turn others around. A few joiners and selectors belong to letters and emoji. */
const unseen = /[^\P{C}\t\r\n\u200c\u200d]|[\u2028\u2029]|(?:\u200c|\u200d|\p{Variation_Selector}){3}/u;

/** Whether a dialog shows the text whole, and all as it is. */
export const isReadable = ({ text, instructions = '' }: Question): boolean =>
  !unseen.test(text + instructions) && heightOf(text) <= MAX_LINES;

const heightOf = (text: string): number =>
  text.split('\n').reduce((sum, line) => sum + Math.ceil((Buffer.byteLength(line) + 1) / LINE_BYTES), 0);

/** As many of the lines as there is room for, and how many follow. */
function beginningOf(instructions: string, room: number, texts: HostTexts): string {
  const lines = instructions.split('\n');
  const shown = lines.filter((_, index) => heightOf(lines.slice(0, index + 1).join('\n')) <= room);
  const rest = lines.length - shown.length;
  return [...shown, ...(rest > 0 ? [texts.wishing.rest(rest)] : [])].join('\n');
}

/** The application's own words stand before those of agents, so that these can't pass for them. */
export function dialogOf(question: Question, title: string, texts: HostTexts): Dialog {
  const { kind, asker, name, text, instructions = '' } = question;
  const { asks, accept, cancel } = texts.wishing;
  const told = instructions && beginningOf(instructions, MAX_LINES - heightOf(text), texts);
  return {
    title,
    ...{ accept, cancel },
    message: withBreaks(texts.wishes[kind](label(name))),
    detail: withBreaks([asks(label(asker)), text, told].filter((part) => part !== '').join('\n\n')),
  };
}

/** Stands in quotation marks, and can't end them. */
const label = (name: string): string => name.replace(/[“”「」\p{C}\p{Z}]+/gu, ' ').trim();

/** Dialogs cut off what they can't break, or grow beyond the screen with it. */
const withBreaks = (text: string): string => text.replace(/[^\s\p{Ideographic}]{60}(?=[^\s\p{Ideographic}])/gu, '$&\n');
