import type { Tray, TrayOptions } from '../desktop.js';
import { openHelperTray } from './helper-tray.js';
import { openStatusItem } from './status-item.js';

export const openTray = (name: string, options: TrayOptions): Promise<Tray | undefined> =>
  process.platform === 'linux' ? openStatusItem(name, options) : openHelperTray(options);
