import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import type { SettingsPatchSchema } from '../../src/contracts/settings/settings.js';
import { type Application, startApplication } from '../kit/application.js';

const savedSettings = async ({ directory }: Application) =>
  JSON.parse(await readFile(join(directory, 'settings.json'), 'utf8'));

it('saves twelve changes that come at once', async () => {
  const application = await startApplication();
  const profile = { provider: 'openai', model: 'gpt', thinkingLevel: 'low' } as const;
  const patches: SettingsPatchSchema[] = [
    { uiLanguage: 'en' },
    { workspaceName: 'Lab' },
    { outputDirectory: join(application.directory, 'reports') },
    { modelProfiles: { high: profile, medium: profile, low: profile } },
    { defaultTier: 'high' },
    { executionTimeoutSeconds: 60 },
    { outputDiagnostics: false },
    { cache: { retention: 'long', warming: 'off', showNotices: true } },
    { kivo: { avatars: false, routing: false } },
    { desktop: { keepRunning: false } },
    { desktop: { autoHideMinutes: 5 } },
    { desktop: { notifyFailed: false } },
  ];
  await Promise.all(patches.map((patch) => application.ask('settings.update', patch)));
  const saved = await savedSettings(application);
  for (const patch of patches) expect(saved).toMatchObject(patch);
  await application.stop();
  await application.start();
  expect(await application.ask('settings.get')).toEqual(saved);
});

it('starts after every kill and has kept what it had confirmed', async () => {
  /** Kills it as soon as it has confirmed so many of forty changes, while the next ones are being saved. */
  const survive = async (replies: number[]) => {
    const application = await startApplication();
    let saved = 0;
    for (const enough of replies) {
      const before = saved;
      let confirmed = 0;
      let killed: Promise<void> | undefined;
      const update = async (count: number) => {
        const { ok } = await application.invoke('settings.update', { executionTimeoutSeconds: before + count });
        if (ok) confirmed = Math.max(confirmed, count);
        if (confirmed >= enough) killed ??= application.kill();
      };
      await Promise.all(Array.from({ length: 40 }, (_, index) => update(index + 1)));
      await killed;
      await application.start();
      saved = (await savedSettings(application)).executionTimeoutSeconds;
      expect(saved).toBeGreaterThanOrEqual(before + confirmed);
    }
    const files = await readdir(application.directory);
    expect(files.filter((name) => name.startsWith('settings'))).toEqual(['settings.json']);
  };
  const lanes = [1, 2, 3, 4, 5];
  await Promise.all(lanes.map((lane) => survive(Array.from({ length: 10 }, (_, round) => lane + 3 * round))));
});

it('ends over damaged settings and leaves them', async () => {
  const application = await startApplication();
  await application.stop();
  const file = join(application.directory, 'settings.json');
  const damages = [
    ['{"workspaceName":"Lab"', 'in JSON at position 22'],
    ['{"workspaceName":7}', 'at workspaceName'],
    ['', 'end of JSON input'],
  ] as const;
  for (const [text, reason] of damages) {
    await writeFile(file, text);
    await expect(application.start(), text).rejects.toThrow('ended with 1');
    expect(application.output).toMatch(
      /^Cannot open saved settings: The settings file could not be loaded\. Restore or repair it before reopening\. It has not been overwritten\. .*\n$/,
    );
    expect(application.output).toContain(reason);
    expect(await readFile(file, 'utf8')).toBe(text);
  }
});

it.each(['SIGINT', 'SIGTERM', 'SIGHUP'] as const)(
  'ends cleanly on %s, with a caller still connected',
  async (signal) => {
    const application = await startApplication();
    const update = application.ask('settings.update', { workspaceName: 'Last' }).catch(() => {}); // may come too late
    await wait(5);
    expect(await application.stop(signal)).toBe(0);
    await update;
    expect(application.output.trim().split('\n')).toHaveLength(1);
  },
);
