import { join } from 'node:path';

export const hasDisplay = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

export const wantedMode = (): string => process.env.RURAVO_DESKTOP || 'window';

export const debugPort = (): number | undefined => Number(process.env.RURAVO_DESKTOP_DEBUG_PORT) || undefined;

/** Where the browser keeps its state, the page's own storage included. */
export const browserProfile = (directory: string): string => join(directory, 'browser');
