import { existsSync } from 'node:fs';
import { mkdtemp, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OutputReportInput, type OutputReportResult } from '../../contracts/outputs/conversion.js';
import { byAgent, OutputLab } from '../output-store.fixture.js';
import { OutputReports } from './output-reports.js';

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
const profile = { tier: 'high', provider: 'openai', model: 'scripted', thinkingLevel: 'off' } as const;
const answer = (reply: object) => JSON.stringify({ status: 'converted', message: 'Done.', html: null, ...reply });
const good = answer({ html: '<body><h1>Q3</h1><script>alert(1)</script><img src="https://a.b/c.png"></body>' });

let lab: OutputLab;
/** Outside the workspace. */
let downloads: string;
let reports: OutputReports;
let sha256: string;

const desktop = {
  downloads: async () => downloads,
  savePath: vi.fn<(suggested: string) => Promise<string | null>>(),
  pdf: vi.fn(async (page: Uint8Array) => Buffer.from(`%PDF-${page.length}`)),
  open: vi.fn(async (_path: string) => {}),
  reveal: vi.fn(async (_path: string) => {}),
};
const model = {
  generate: vi.fn(async (..._request: unknown[]) => good),
  cancel: vi.fn(async (_target: string) => {}),
  mayHearOfAccounts: vi.fn(async () => true),
};

beforeEach(async () => {
  vi.clearAllMocks();
  desktop.open.mockResolvedValue();
  model.generate.mockResolvedValue(good);
  lab = await OutputLab.open();
  downloads = await realpath(await mkdtemp(join(tmpdir(), 'downloads-'))); // on macOS, a link leads to temporary files
  reports = new OutputReports(lab.workspace, { outputs: lab.store, desktop, model });
  const account = '00000000-0000-4000-8000-00000000000a';
  sha256 = (await lab.write('notes/q3.v2.md', '# Q3', { attribution: byAgent('a1', account) })).sha256;
});
afterEach(async () => {
  await reports.stop();
  await lab.close();
  await rm(downloads, { recursive: true });
});

const ask = (input: object, workspace = lab.workspace): Promise<OutputReportResult> =>
  reports.invoke(OutputReportInput.parse(input), { workspace, configured: null }, profile);
const start = (more: object = {}) =>
  ask({
    action: 'start',
    id: id(1),
    path: 'notes/q3.v2.md',
    format: 'html',
    sha256,
    destination: join(downloads, 'q3.html'),
    ...more,
  });
const ended = (number = 1) =>
  vi.waitFor(async () => {
    const result = await ask({ action: 'status', id: id(number) });
    expect(result.status).not.toBe('running');
    return result;
  });

test('a file becomes a report in the output folder and at its destination', async () => {
  const prepared = await ask({ action: 'prepare', path: 'notes/q3.v2.md', format: 'html' });
  expect(prepared).toEqual({ status: 'ready', sha256, message: '', destination: expect.any(String) });
  const destination = `${prepared.destination}`;
  expect(destination.replace(/[0-9a-f]{8}\.html$/, '')).toBe(join(downloads, 'q3.v2-report-'));

  expect(await start({ destination, requirements: 'In French' })).toMatchObject({ status: 'running', id: id(1) });
  const outputPath = `converted-reports/${id(1)}/report.html`;
  const result = { id: id(1), status: 'succeeded', destination, outputPath, message: 'Done.' };
  expect(await ended()).toEqual(result);
  expect(await start({ destination, requirements: 'In French' })).toEqual(result);
  await expect(start({ destination })).rejects.toThrow('This conversion ID belongs to another request.');

  const page = await readFile(destination, 'utf8');
  expect(page).toMatch(/<h1>Q3<\/h1><img src="" \/>\n<footer>Source: notes\/q3\.v2\.md/);
  expect(await lab.text(outputPath)).toBe(page);
  const { files } = await lab.manifest();
  expect(files[outputPath]?.attribution).toMatchObject({ source: 'user', connectionSources: [{}] });
  expect(model.generate).toHaveBeenCalledWith(`report-${id(1)}`, expect.stringContaining('"In French"'), profile, []);

  await ask({ action: 'open', id: id(1) });
  expect(desktop.open).toHaveBeenCalledWith(destination);
  const elsewhere = ask({ action: 'status', id: id(1) }, downloads);
  await expect(elsewhere).rejects.toThrow('Conversion is unavailable in this workspace.');
});

test('who cannot open a report learns that it is saved', async () => {
  const destination = join(downloads, 'q3.html');
  await start();
  await ended();
  desktop.open.mockRejectedValue(new Error('The system could not open it.'));
  const open = () => ask({ action: 'open', id: id(1) });
  await expect(open()).rejects.toThrow('The report is saved, but no program on this computer could show it.');
  await rm(destination);
  await expect(open()).rejects.toThrow('The report is no longer where it was saved. Output has a copy of it.');
});

test('a PDF is printed, and a dialog that the user cancels gives no destination', async () => {
  desktop.savePath.mockResolvedValue(null);
  const choosing = { action: 'prepare', path: 'notes/q3.v2.md', format: 'pdf', choose: true };
  expect(await ask(choosing)).toMatchObject({ status: 'ready', destination: null });
  expect(desktop.savePath).toHaveBeenCalledWith(expect.stringMatching(/\.pdf$/));
  const destination = join(downloads, 'q3.PDF');
  await start({ format: 'pdf', destination });
  expect(await ended()).toMatchObject({ status: 'succeeded' });
  expect(await readFile(destination, 'utf8')).toMatch(/^%PDF-/);
});

test('what cannot begin is refused, and nothing is begun', async () => {
  await writeFile(join(downloads, 'taken.html'), '');
  await symlink(lab.workspace, join(downloads, 'link'));
  const outside = 'Choose a download location outside the managed workspace.';
  const refusals: [object, string | RegExp][] = [
    [{ destination: 'q3.html' }, 'Choose an absolute destination with the selected HTML or PDF extension.'],
    [{ destination: join(downloads, 'q3.htm') }, 'Choose an absolute destination'],
    [{ destination: join(lab.workspace, 'q3.html') }, outside],
    [{ destination: join(downloads, 'link/q3.html') }, outside],
    [{ destination: join(downloads, 'taken.html') }, 'A file already exists at the destination.'],
    [{ destination: join(downloads, 'none/q3.html') }, 'ENOENT'],
    [{ sha256: '0'.repeat(64) }, 'Source changed. Reopen the conversion dialog.'],
  ];
  for (const [request, refusal] of refusals) await expect(start(request)).rejects.toThrow(refusal);
  model.mayHearOfAccounts.mockResolvedValueOnce(false);
  await expect(start()).rejects.toThrow('only to a model behind HTTPS');
  await expect(ask({ action: 'status', id: id(1) })).rejects.toThrow('Conversion is unavailable');
  expect(model.generate).not.toHaveBeenCalled();
});

test.each<[string, () => void, object]>([
  [
    'the model declines',
    () => model.generate.mockResolvedValue(answer({ status: 'declined', message: 'HTML or PDF?' })),
    { status: 'declined', message: 'HTML or PDF?' },
  ],
  [
    'the model leaves out the report',
    () => model.generate.mockResolvedValue(answer({})),
    { status: 'failed', message: 'The conversion Agent did not return a complete HTML report.' },
  ],
  [
    'the model fails',
    () => model.generate.mockRejectedValue(new Error('x'.repeat(4_000))),
    { status: 'failed', message: 'x'.repeat(3_500) },
  ],
  [
    'the destination is taken meanwhile',
    () =>
      model.generate.mockImplementation(async () => {
        await writeFile(join(downloads, 'q3.html'), 'mine');
        return good;
      }),
    {
      status: 'failed',
      message: expect.stringMatching(
        /^A file already exists.* The report was saved in Output, but downloading failed\.$/,
      ),
    },
  ],
])('when %s, the conversion says so', async (_, prepare, outcome) => {
  prepare();
  await start();
  expect(await ended()).toMatchObject(outcome);
  await expect(ask({ action: 'reveal', id: id(1) })).rejects.toThrow('No downloaded report is available.');
});

test('four run at once, and one that is stopped publishes nothing', async () => {
  let finish = (_answer: string) => {};
  model.generate.mockImplementation(() => new Promise((resolve) => (finish = resolve)));
  const numbers = [1, 2, 3, 4];
  await Promise.all(numbers.map((number) => start({ id: id(number), destination: join(downloads, `${number}.html`) })));
  await expect(start({ id: id(5) })).rejects.toThrow('Wait for a report conversion to finish.');
  await vi.waitFor(() => expect(model.generate).toHaveBeenCalledTimes(4));
  for (const number of numbers) {
    const stopped = await ask({ action: 'cancel', id: id(number) });
    expect(stopped).toMatchObject({ status: 'cancelled', message: 'Conversion stopped.' });
    expect(model.cancel).toHaveBeenCalledWith(`report-${id(number)}`);
  }
  finish(good);
  await start({ id: id(5) });
  await ask({ action: 'cancel', id: id(5) });
  expect(await ended(4)).toMatchObject({ status: 'cancelled' });
  expect(existsSync(join(lab.root, 'converted-reports'))).toBe(false);
});

test('a model that does not answer is stopped after three minutes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    model.generate.mockReturnValue(new Promise(() => {}));
    await start();
    while (model.generate.mock.calls.length === 0) await new Promise(setImmediate);
    await vi.advanceTimersByTimeAsync(180_000);
    const message = 'Conversion timed out. Try a smaller file or simpler requirements.';
    expect(await ask({ action: 'status', id: id(1) })).toMatchObject({ status: 'failed', message });
    expect(model.cancel).toHaveBeenCalledTimes(1);
  } finally {
    vi.useRealTimers();
  }
});
