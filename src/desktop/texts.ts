import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import type { UiLocale } from '../contracts/settings/ui-locale.js';

export type Times = Pick<ScheduleSchema, 'firstRunAt' | 'recurrence' | 'intervalMinutes'>;

/** By the clock of the user: agents write down that of Greenwich, too. */
const timeOf = ({ firstRunAt }: Times, locale: UiLocale): string =>
  new Date(firstRunAt).toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' });

const english = {
  show: (brand: string) => `Show ${brand}`,
  hide: 'Hide',
  lock: 'Lock',
  passwordSettings: 'Password settings',
  quit: (brand: string) => `Quit ${brand}`,

  testNotice: 'Test notification',
  completed: 'Background work completed',
  failed: 'Work needs attention',
  notStarted: 'Scheduled work could not start',
  several: (count: number, brand: string) => `${count} work updates. Open ${brand} to review.`,

  quitWhileWorking: {
    message: 'Quit and stop running work?',
    detail: 'Schedules will stop until you reopen the application.',
    cancel: 'Keep running',
    accept: 'Quit',
  },

  /** What agents ask for. What exactly, stands below. */
  wishes: {
    programs: (name: string) => `Let “${name}” run programs for this? They can do whatever you can.`,
    files: (name: string) => `Let “${name}” read this?`,
    writing: (_name: string) => 'Let agents write here?',
    change: (name: string) => `Change “${name}” to this?`,
    deletion: (name: string) => `Delete “${name}” and all that belongs to it?`,
  },
  wishing: {
    asks: (asker: string) => `“${asker}” asks for this:`,
    times(times: Times) {
      const interval = `every ${times.intervalMinutes} min`;
      const often = { once: 'once', interval, daily: 'every day', weekly: 'every week' };
      return `${timeOf(times, 'en')}, ${often[times.recurrence]}`;
    },
    rest: (characters: number) => `… and ${characters} more characters, which the application shows you, too.`,
    cancel: 'Don’t allow',
    accept: 'Allow',
  },

  unlockWindow: (brand: string) => `Unlock ${brand}`,
  passwordWindow: 'Application password',
  previewWindow: (file: string) => `${file} — Output`,
  exportAgent: 'Export Agent',
  importAgent: 'Import Agent',
  agentBundle: 'Agent bundle',
  saveOutput: 'Save output as',
  report: 'Report',
  noDialogProgram:
    'To choose a file or a folder here, install zenity or kdialog (on Debian and Ubuntu: sudo apt install zenity).',
};
export type HostTexts = typeof english;

const chinese: HostTexts = {
  show: (brand) => `顯示 ${brand}`,
  hide: '隱藏',
  lock: '鎖定',
  passwordSettings: '密碼設定',
  quit: (brand) => `結束 ${brand}`,

  testNotice: '測試通知',
  completed: '背景工作已完成',
  failed: '工作需要處理',
  notStarted: '排程工作無法啟動',
  several: (count, brand) => `${count} 項工作更新，請開啟 ${brand} 查看。`,

  quitWhileWorking: {
    message: '結束程式並停止執行中的工作？',
    detail: '排程會停止，直到你重新開啟程式。',
    cancel: '繼續執行',
    accept: '結束',
  },

  wishes: {
    programs: (name) => `要讓「${name}」為此執行程式嗎？程式能做你能做的一切。`,
    files: (name) => `要讓「${name}」讀取這些嗎？`,
    writing: () => '要讓 Agent 寫到這裡嗎？',
    change: (name) => `要把「${name}」改成這樣嗎？`,
    deletion: (name) => `要刪除「${name}」和屬於它的一切嗎？`,
  },
  wishing: {
    asks: (asker) => `「${asker}」提出這項請求：`,
    times(times) {
      const often = { once: '一次', interval: `每 ${times.intervalMinutes} 分鐘`, daily: '每天', weekly: '每週' };
      return `${timeOf(times, 'zh-TW')}，${often[times.recurrence]}`;
    },
    rest: (characters) => `… 還有 ${characters} 個字元，可在應用程式中查看。`,
    cancel: '不允許',
    accept: '允許',
  },

  unlockWindow: (brand) => `解鎖 ${brand}`,
  passwordWindow: '應用程式密碼',
  previewWindow: (file) => `${file} — 成果`,
  exportAgent: '匯出 Agent',
  importAgent: '匯入 Agent',
  agentBundle: 'Agent 套件',
  saveOutput: '另存成果檔案',
  report: '報告',
  noDialogProgram:
    '若要在此選擇檔案或資料夾，請安裝 zenity 或 kdialog（在 Debian 和 Ubuntu 上：sudo apt install zenity）。',
};

/** What the application says outside its pages: in the tray, in notices and in the system's dialogs. */
export const hostTexts: Record<UiLocale, HostTexts> = { en: english, 'zh-TW': chinese };
