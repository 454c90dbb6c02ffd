import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { reportOf, single } from '../../../contracts/reports/report.fixture.js';
import { ReportPage, sha256 } from '../../reports/open-report.fixture.js';
import { FakeHost } from '../bridge.fixture.js';

const picture = readFileSync(new URL('../../../../resources/tray.png', import.meta.url)); // a small square

const SIDE = 48;

/** A host whose output folder holds one picture. */
function hostWithPicture(bytes = picture): FakeHost {
  const host = new FakeHost();
  host.answers['output.preview'] = ({ path }) => ({
    path,
    mime: 'image/png',
    base64: bytes.toString('base64'),
    sha256,
    totalBytes: bytes.length,
    cursor: 'c',
    nextOffset: null,
    complete: true,
  });
  return host;
}
const image = (more: object) =>
  single('Image', { source: { kind: 'output', path: 'a.png', sha256 }, alt: 'A square', ...more });

test.each([
  [{ size: 'thumbnail', aspectRatio: '3:4' }, 120, 160],
  [{ size: 'standard', aspectRatio: '16:9' }, 640, 360],
  [{ size: 'compact' }, SIDE, SIDE], // never larger than it is
])('an image with %j has a frame of %d × %d', async (more, width, height) => {
  const report = await ReportPage.open(reportOf(image(more)), { host: hostWithPicture() });
  const frame = report.button('Enlarge image: A square');
  await expect.poll(() => frame.isEnabled()).toBe(true);
  const box = await frame.boundingBox();
  expect([box?.width, box?.height].map((side) => Math.round(side ?? 0))).toEqual([width, height]);
});

test('an image opens in a viewer, which gives the focus back', async () => {
  const report = await ReportPage.open(reportOf(image({ caption: 'Caption' })), { host: hostWithPicture() });
  await report.button('Enlarge image: A square').click();
  const viewer = report.page.getByRole('dialog', { name: 'Image viewer' });
  await viewer.getByText('Caption').waitFor();
  expect(await report.focused()).toBe('Close image');
  const width = async () => (await viewer.getByRole('img').boundingBox())?.width ?? 0;
  const before = await width();
  for (let step = 0; step < 6; step++) await report.button('Zoom in').click();
  expect(await width()).toBeGreaterThan(before);
  expect(await report.button('Zoom in').isEnabled()).toBe(false);
  await report.page.keyboard.press('Escape');
  await viewer.waitFor({ state: 'detached' });
  await expect.poll(() => report.focused()).toBe('Enlarge image: A square');
});

test('an image that cannot be shown can be tried again', async () => {
  const host = hostWithPicture(picture.subarray(0, 40));
  const report = await ReportPage.open(reportOf(image({})), { host });
  await report.page.getByText('Unable to load image.').waitFor();
  host.answers['output.preview'] = hostWithPicture().answers['output.preview'];
  await report.button('Retry image').click();
  await expect.poll(() => report.button('Enlarge image: A square').isEnabled()).toBe(true);
});

test('what draws on a connected account asks before it loads a picture of another host', async () => {
  const source = { kind: 'remote', url: 'https://pictures.example/a.png?text=secret' };
  const report = await ReportPage.open(reportOf(image({ source })), { hash: '&ask', mayFail: true });
  const asked: string[] = [];
  report.page.on('request', (request) => asked.push(request.url()));
  await report.page.getByText('This image is on pictures.example.').waitFor();
  expect(asked).toEqual([]);
  await report.button('Load image').click();
  await expect.poll(() => asked).toEqual([source.url]);
});
