import { join } from 'node:path';
import { derivedId } from '../kernel/derived-id.js';
import { snapFolder } from './browser-program.js';

export const hasDisplay = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

export const wantedMode = (): string => process.env.RURAVO_DESKTOP || 'window';

export const debugPort = (): number | undefined => Number(process.env.RURAVO_DESKTOP_DEBUG_PORT) || undefined;

/** Where the browser keeps its state, the page's own storage included. */
export function browserProfile(directory: string): string {
  const elsewhere = snapFolder();
  return elsewhere ? join(elsewhere, `ulmira-${derivedId(directory)}`) : join(directory, 'browser');
}
