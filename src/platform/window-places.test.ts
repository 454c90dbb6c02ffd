import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { WindowPlaces } from './window-places.js';

const old = {
  theme: 'dark',
  browser: { app_window_placement: { '_text/html;main,<': { left: 5, top: 6, right: 305, bottom: 206 } } },
};

test.each([
  ['that starts for the first time', undefined, {}],
  ['whose preferences are damaged', '{"theme": ', {}],
  ['of an older version, whose window stays where it was', JSON.stringify(old), old],
])('a browser %s never offers to keep keys and passwords', async (_, before, kept) => {
  const profile = await mkdtemp(join(tmpdir(), 'ulmira-profile-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const file = join(profile, 'Default', 'Preferences');
  await mkdir(join(profile, 'Default'));
  if (before) await writeFile(file, before);

  await new WindowPlaces(profile).prepare('main', { width: 300, height: 200 });
  expect(JSON.parse(await readFile(file, 'utf8'))).toMatchObject({ ...kept, credentials_enable_service: false });
});

test('windows that opened later stand where they stood, although the browser saves only the place of its first', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'ulmira-profile-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const size = { width: 300, height: 200 };
  const place = { left: 7, top: 8, ...size };
  const places = new WindowPlaces(profile);
  await places.prepare('desktopLock', size);
  places.set('main', place);
  await places.keep('desktopLock');

  const later = new WindowPlaces(profile);
  await later.prepare('desktopLock', size);
  expect(later.get('main')).toEqual(place);
});
