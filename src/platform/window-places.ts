import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { atomicFile } from '../kernel/atomic-file.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { placeKey } from './blank-page.js';
import type { Place } from './desktop.js';

const Edges = z.looseObject({
  left: z.number(),
  top: z.number(),
  right: z.number(),
  bottom: z.number(),
  maximized: z.boolean().default(false),
});
const Preferences = z.looseObject({
  /** Whether the browser offers to keep what is typed into a password field. */
  credentials_enable_service: z.boolean().default(true),
  browser: z.looseObject({ app_window_placement: z.record(z.string(), Edges).default({}) }).prefault({}),
});

const keyForm = /^_text\/html;(.+),<$/;

/** A first window is not to cover the desktop from its corner; the browser moves it if it does not fit. */
const firstCorner = { left: 80, top: 60 };

/**
 * Where the windows stood, by name. The browser keeps that in its preferences for the window with which it starts, and
 * only there can a place be set beforehand: a size on its command line would hold for all later windows too. There it
 * is also told to keep no passwords: it would offer to save the user's keys, and fill in the one that unlocks.
 */
export class WindowPlaces {
  readonly #last = new Map<string, Place>();

  constructor(private readonly profile: string) {}

  get(name: string): Place | undefined {
    return this.#last.get(name);
  }

  set(name: string, place: Place): void {
    this.#last.set(name, place);
  }

  /** Call it before the browser starts with a window of this name. */
  async prepare(name: string, size: { width: number; height: number }): Promise<void> {
    const preferences = await this.#read();
    if (!preferences) return;

    const places = preferences.browser.app_window_placement;
    const saved = places[placeKey(name)];
    const last = this.#last.get(name) ?? (saved ? undefined : { ...firstCorner, ...size });
    const moves = last && !saved?.maximized;
    if (moves) {
      const { left, top, width, height } = last;
      places[placeKey(name)] = { maximized: false, ...saved, left, top, right: left + width, bottom: top + height };
    }
    if (moves || preferences.credentials_enable_service) {
      preferences.credentials_enable_service = false;
      await this.#write(preferences);
    }
    for (const [key, { left, top, right, bottom }] of Object.entries(places)) {
      const [, place] = keyForm.exec(key) ?? [];
      if (place) this.#last.set(place, { left, top, width: right - left, height: bottom - top });
    }
  }

  /** Call it when the browser has ended: it has saved the place of the window with which it started, and of no other. */
  async keep(started: string): Promise<void> {
    const others = [...this.#last].filter(([name]) => name !== started);
    const preferences = others.length > 0 ? await this.#read() : undefined;
    if (!preferences) return;
    const places = preferences.browser.app_window_placement;
    for (const [name, { left, top, width, height }] of others) {
      places[placeKey(name)] = { maximized: false, left, top, right: left + width, bottom: top + height };
    }
    await this.#write(preferences);
  }

  /** The preferences of the browser. Undefined when they have another form, which only the browser knows. */
  async #read(): Promise<z.output<typeof Preferences> | undefined> {
    const file = await readRegularFile(join(this.profile, 'Default', 'Preferences'), 16 * 2 ** 20);
    return Preferences.safeParse(file ? jsonOf(file.bytes) : {}).data;
  }

  async #write(preferences: z.output<typeof Preferences>): Promise<void> {
    const folder = join(this.profile, 'Default');
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await atomicFile(join(folder, 'Preferences'), JSON.stringify(preferences));
  }
}

function jsonOf(bytes: Buffer): unknown {
  try {
    return JSON.parse(bytes.toString('utf8'));
  } catch {
    return {}; // damaged, which the browser would tell the user in a dialog
  }
}
