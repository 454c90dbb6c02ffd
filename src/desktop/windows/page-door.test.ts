import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { Envelope } from '../../contracts/failure.js';
import { CodedError } from '../../kernel/errors.js';
import { idle, openTestShell } from '../desktop.fixture.js';
import type { Work } from '../desktop-service.js';

const read = (path: string) => ({ operation: 'output.preview', input: { path } });
const page = 'https://ulmira.invalid/';
const preview = `${page}#outputPreview=lab%2Freport.html`;
const unlockFirst = 'Unlock the application first.';

async function openAll() {
  const shell = await openTestShell();
  shell.desktop.link('main', preview);
  await shell.service.openSecurity();
  return shell;
}

test.each([
  ['main', { operation: 'settings.get' }, true],
  ['main', { operation: 'settings.get', input: { x: 'x'.repeat(33_000) } }, false],
  ['preview', read('lab/report.html'), true],
  ['preview', read('lab/other.html'), false],
  ['preview', { operation: 'output.read', input: { path: 'lab/report.html' } }, false],
  ['preview', { operation: 'settings.get' }, false],
  ['desktopSecurity', { operation: 'desktop.status' }, true],
  ['desktopSecurity', { operation: 'desktop.password', input: { newPassword: 'x' } }, true],
  ['desktopSecurity', { operation: 'settings.get' }, false],
  ['desktopSecurity', { operation: 'desktop.password', input: { newPassword: 'x'.repeat(33_000) } }, false],
])('the %s window asks for %j: %s', async (window, request, passes) => {
  const { desktop, requests } = await openAll();
  const answer = await desktop.call(window, 'invoke', request);
  expect(answer).toMatchObject(passes ? { ok: true } : { error: { code: 'INVALID_REQUEST', operation: 'request' } });
  expect(requests).toEqual(passes ? [request] : []);
  expect(await desktop.call(window, 'invoke', request, false)).toMatchObject({ ok: false }); // an embedded frame
});

test('while locked only the small window is answered, while quitting none', async () => {
  const { desktop, service } = await openAll();
  const message = async (window: string, operation: string) => {
    const answer = (await desktop.call(window, 'invoke', { operation })) as Envelope;
    return answer.ok || `${answer.error.code} ${answer.error.message}`;
  };
  desktop.answer = () => ['/chosen'];
  expect(await desktop.call('main', 'pickPaths', { mode: 'file' })).toEqual(['/chosen']);
  await service.changePassword('', 'cat');
  await service.lockNow();
  expect(await message('main', 'settings.get')).toContain(unlockFirst);
  expect(await message('preview', 'output.preview')).toContain(unlockFirst);
  expect(await message('desktopLock', 'desktop.unlock')).toBe(true);
  expect(await desktop.call('main', 'pickPaths', { mode: 'file' })).toEqual([]);
  expect(await desktop.call('main', 'chooseAgentBundle', 'export')).toBeNull();
  desktop.link('main', 'https://example.com/');
  expect(desktop.opened).toHaveLength(1);
  await service.quit();
  for (const window of ['main', 'desktopLock']) {
    expect(await message(window, 'desktop.status')).toMatch(/^APP_UNAVAILABLE/);
  }
});

test.each([
  ['main', 'https://example.com/a?b#c', 'https://example.com/a?b#c', undefined],
  ['main', 'https://user@example.com/', undefined, undefined],
  ['main', 'mailto:a@example.com', undefined, undefined],
  ['main', 'file:///etc/passwd', undefined, undefined],
  ['main', `${preview}&uiLanguage=fr&more=1`, undefined, '#outputPreview=lab%2Freport.html&uiLanguage=system'],
  ['main', `${preview}&uiLanguage=zh-TW`, undefined, '#outputPreview=lab%2Freport.html&uiLanguage=zh-TW'],
  ['main', `${page}#outputPreview=`, undefined, undefined],
  ['main', `${page}#outputPreview=${'x'.repeat(1_025)}`, undefined, undefined],
  ['main', `${page}other#outputPreview=a`, undefined, undefined],
  ['desktopSecurity', 'https://example.com/', undefined, undefined],
])('from the %s window, %s opens the page %s or the preview %s', async (window, address, opened, hash) => {
  const { desktop, service } = await openTestShell();
  await service.openSecurity();
  desktop.link(window, address);
  expect(desktop.opened).toEqual(opened ? [opened] : []);
  expect(desktop.windows.all.slice(2).map(({ options }) => options.hash)).toEqual(hash ? [hash] : []);
});

test.each([
  ['opens in its own program', ['opened'], ['main']],
  ['is shown in the file manager where no program is there for it', ['failed', 'opened'], ['main']],
  ['has a window that says what to do where neither is there', ['failed', 'failed'], ['main', 'preview']],
  ['has that window when it is no file of the output folder', [], ['main', 'preview']],
])('an Office document %s', async (_what, attempts, seen) => {
  const { desktop, service } = await openTestShell();
  const answers = [...attempts];
  desktop.answer = () => {
    if (answers.shift() === 'failed') throw new Error('The system could not open it.');
  };
  const showOutput: Work['showOutput'] = (path, show) => show(`/output/${path}`);
  service.follow({ ...idle, ...(attempts.length > 0 && { showOutput }) });
  desktop.link('main', `${page}#outputPreview=lab%2Fletter.docx`);
  await setImmediate();
  expect(desktop.opened).toEqual(attempts.map(() => '/output/lab/letter.docx'));
  expect(desktop.seen).toEqual(seen);
});

test('another output folder closes the previews, other settings do not', async () => {
  const { desktop, shell, settings } = await openAll();
  shell.settingsChanged({ ...settings, uiLanguage: 'en' });
  expect(desktop.seen).toContain('preview');
  shell.settingsChanged({ ...settings, outputDirectory: '/lab/reports' });
  expect(desktop.seen).toEqual(['main', 'desktopSecurity']);
  expect(desktop.window('main').heard('onSettingsChanged')).toHaveLength(2);
});

test('an agent bundle is chosen in the dialog for its purpose', async () => {
  const { desktop } = await openTestShell();
  const filter = { name: 'Agent bundle', extension: 'kestrov' };
  desktop.answer = () => '/a.kestrov';
  expect(await desktop.call('main', 'chooseAgentBundle', 'export')).toBe('/a.kestrov');
  desktop.answer = () => []; // cancelled
  expect(await desktop.call('main', 'chooseAgentBundle', 'import')).toBeNull();
  expect(await desktop.call('main', 'chooseAgentBundle', 'delete')).toBeNull();
  expect(desktop.opened).toEqual([
    { path: 'agent.kestrov', title: 'Export Agent', filter },
    { kind: 'file', many: false, title: 'Import Agent', filter },
  ]);
});

test('where the system has no dialogs, whoever wants to choose a file reads what to install', async () => {
  const { desktop } = await openTestShell({ settings: { uiLanguage: 'en' } });
  desktop.answer = () => {
    throw new CodedError('no-dialog-program');
  };
  const install = 'sudo apt install zenity';
  await expect(desktop.call('main', 'pickPaths', { mode: 'file' })).rejects.toThrow(install);
  await expect(desktop.call('main', 'chooseAgentBundle', 'export')).rejects.toThrow(install);
});
