import type { Question as Dialog } from '../platform/desktop.js';
import type { HostTexts } from './texts.js';

/** What an agent asks for that only the user can allow. */
export interface Question {
  readonly kind: keyof HostTexts['wishes'];
  /** The agent that asks. */
  readonly asker: string;
  /** Whom or what it is about. */
  readonly name: string;
  /** All that the user would allow, word for word. */
  readonly text: string;
}

/** So many lines fit on small screens, and so many Latin letters into a line. Others are wider, and have more bytes. */
const MAX_LINES = 24;
const LINE_BYTES = 60;

/** Nobody sees these, or they turn others around. A few joiners and selectors belong to letters and emoji. */
const unseen = /[^\P{C}\t\r\n\u200c\u200d]|[\u2028\u2029]|(?:\u200c|\u200d|\p{Variation_Selector}){3}/u;

/** Whether a dialog shows the text whole, and as it is. */
export function isReadable(text: string): boolean {
  const heights = text.split('\n').map((line) => Math.ceil((Buffer.byteLength(line) + 1) / LINE_BYTES));
  return !unseen.test(text) && heights.reduce((sum, height) => sum + height) <= MAX_LINES;
}

/** The application's own words stand before those of agents, so that these can't pass for them. */
export function dialogOf({ kind, asker, name, text }: Question, title: string, texts: HostTexts): Dialog {
  const { asks, ...buttons } = texts.wishing;
  return {
    title,
    ...buttons,
    message: withBreaks(texts.wishes[kind](label(name))),
    detail: withBreaks(`${asks(label(asker))}\n\n${text}`),
  };
}

/** Stands in quotation marks, and can't end them. */
const label = (name: string): string => name.replace(/[“”「」\p{C}\p{Z}]+/gu, ' ').trim();

/** Dialogs cut off what they can't break, or grow beyond the screen with it. */
const withBreaks = (text: string): string => text.replace(/[^\s\p{Ideographic}]{60}(?=[^\s\p{Ideographic}])/gu, '$&\n');
