import { createContext, use } from 'react';
import type { TraceEventSchema } from '../../../contracts/executions/analysis.js';
import type { UiLocale } from '../../../contracts/settings/ui-locale.js';

const KEY = 'analysis-language';

/** An analysis is passed on to others, so it can have a language of its own. Undefined is that of the window. */
export const savedLanguage = (): UiLocale | undefined =>
  (['en', 'zh-TW'] as const).find((language) => language === localStorage.getItem(KEY));
export const saveLanguage = (language: UiLocale): void => localStorage.setItem(KEY, language);

/** Gives one of two texts that say the same. */
export type Say = (english: string, chinese: string) => string;
const inEnglish: Say = (english) => english;
const inChinese: Say = (_, chinese) => chinese;
export const sayIn = (language: UiLocale): Say => (language === 'en' ? inEnglish : inChinese);

export const LanguageContext = createContext<UiLocale>('zh-TW');
export const useSay = (): Say => sayIn(use(LanguageContext));

/** A date of the evidence, in full. */
export const useDate = (): ((at: string) => string) => {
  const language = use(LanguageContext);
  return (at) => new Date(at).toLocaleString(language, { dateStyle: 'medium', timeStyle: 'medium' });
};

const statuses = new Map([
  ['running', '執行中'],
  ['succeeded', '成功'],
  ['failed', '失敗'],
  ['cancelled', '已停止'],
]);
export const statusWord = (say: Say, status: string): string => say(status, statuses.get(status) ?? status);

/** In the order in which they are offered. */
export const kinds = {
  context: '執行環境',
  request: '模型請求',
  response: '模型回應',
  'tool-start': '工具開始',
  'tool-end': '工具結束',
  output: '輸出檔案',
  runtime: '執行階段',
} as const satisfies Record<TraceEventSchema['kind'], string>;
export type Kind = keyof typeof kinds;
export const kindName = (say: Say, kind: Kind): string => say(kind, kinds[kind] ?? kind);
