import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { ask } from '../../shared/chat-target.js';
import { ChatHost } from '../chat-host.fixture.js';
import { ChatScreen } from '../chat-screen.fixture.js';

const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mNk+M9Qz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC',
  'base64',
);
const image = (name: string, mimeType = '', buffer = png) => ({ name, mimeType, buffer });
const file = (name: string, size = 3) => ({ name, mimeType: 'text/plain', buffer: Buffer.alloc(size, 'a') });

type Files = ReturnType<typeof image>[];

async function openAttachments() {
  const host = new ChatHost();
  const chat = new ChatScreen(await openPage({ host }));
  await chat.input.waitFor();
  const add = (label: string) => (files: Files) => chat.page.getByLabel(label).setInputFiles(files);
  const names = async (list: string) =>
    (await chat.page.getByRole('list', { name: list }).getByRole('listitem').allInnerTexts()).map((text) =>
      text.trim(),
    );
  return { host, chat, addImages: add('Choose images'), addFiles: add('Choose files'), names };
}

test('images and files go with the next message, by Enter alone', async () => {
  const { host, chat, addImages, addFiles, names } = await openAttachments();
  await addImages([image('a.JPEG.png', 'image/png'), image('b.PNG')]);
  await addFiles([file(' C:\\new:plan.txt '), file('b.txt'), image('c.png', 'image/png')]);
  await expect.poll(() => names('Uploaded files'), { timeout: 10_000 }).toEqual(['C_new_plan.txt', 'b.txt', 'c.png']);
  await addFiles([file('b.txt', 5)]); // a newer one takes its place
  await chat.button('Remove c.png').click();
  expect(await names('Attached images')).toEqual(['a.JPEG.png', 'b.PNG']);
  await photograph(chat.page, host, 'chat-attachments');

  await chat.page.keyboard.press('Enter'); // the composer has the focus again
  await chat.button('Stop response').waitFor();
  const started = host.requests.find(({ operation }) => operation === 'execution.start')?.input;
  expect(started).toMatchObject({
    target: { id: ask.id },
    images: [{ name: 'a.JPEG.png' }, { name: 'b.PNG', mimeType: 'image/png' }],
    files: [{ name: 'C_new_plan.txt' }, { name: 'b.txt', data: 'YWFhYWE=' }],
  });
  expect(await names('Uploaded files')).toEqual([]);
  await chat.log.getByRole('img', { name: 'b.PNG' }).waitFor();
  await photograph(chat.page, host, 'chat-attachments-sent');
});

test('what does not fit is refused before it is read, and leaves the rest as it is', async () => {
  const { chat, addImages, addFiles, names } = await openAttachments();
  await addImages([image('kept.png')]);
  await expect.poll(() => names('Attached images'), { timeout: 10_000 }).toEqual(['kept.png']);
  const refused: [(files: Files) => Promise<void>, Files, string][] = [
    [addImages, Array(4).fill(image('a.png')), 'Attach up to 4 images per message.'],
    [addFiles, Array(5).fill(file('a.txt')), 'Upload up to 4 files per message.'],
    [addImages, [file('a.txt')], 'Use PNG, JPEG, GIF or WebP images.'],
    [addImages, [image('a.png', '', Buffer.alloc(0))], 'Each image must be nonempty and no larger than 5 MiB.'],
    [addImages, [image('a.jpg')], 'The image is invalid or does not match its file format.'],
    [addFiles, [file('a.txt', 4 * 2 ** 20 + 1)], 'Each file must be nonempty and no larger than 4 MiB.'],
    [addFiles, [file('..')], 'The file is invalid or cannot be uploaded.'],
  ];
  for (const [add, files, reason] of refused) {
    await add(files);
    await chat.page.getByRole('alert').getByText(reason).waitFor();
  }
  expect(await names('Attached images')).toEqual(['kept.png']);
  expect(await names('Uploaded files')).toEqual([]);
});

test('a refusal goes with its message, and an image that cannot be shown leaves its name', async () => {
  const { chat, addImages, addFiles, names } = await openAttachments();
  await addImages([image('broken.png', '', png.subarray(0, 24))]);
  await expect.poll(() => names('Attached images'), { timeout: 10_000 }).toEqual(['broken.png']);
  await addFiles(Array(5).fill(file('a.txt')));
  const refusal = chat.page.getByText('Upload up to 4 files per message.');
  await refusal.waitFor();
  await chat.input.press('Enter');
  await chat.log.getByText('broken.png').waitFor();
  expect([await refusal.count(), await chat.log.getByRole('img').count()]).toEqual([0, 0]);
});

test('dropped files are sorted into images and others', async () => {
  const { chat, names } = await openAttachments();
  const dropped = await chat.page.evaluateHandle((data) => {
    const files = new DataTransfer();
    const bytes = Uint8Array.from(atob(data), (character) => character.charCodeAt(0));
    files.items.add(new File(['text'], 'plan.txt'));
    files.items.add(new File([bytes], 'photo.png', { type: 'image/png' }));
    return files;
  }, png.toString('base64'));
  await chat.input.dispatchEvent('dragover', { dataTransfer: dropped });
  await chat.page.getByText('Drop images or files to attach').waitFor();
  await chat.input.dispatchEvent('drop', { dataTransfer: dropped });
  await expect.poll(() => names('Uploaded files'), { timeout: 10_000 }).toEqual(['plan.txt']);
  expect(await names('Attached images')).toEqual(['photo.png']);
});

test('each is stored for the next window as soon as it is there, and once', async () => {
  const { chat, addFiles, names } = await openAttachments();
  await chat.page.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (value, key) {
      document.title += ` ${value.name}`;
      return put.call(this, value, key);
    };
    document.title = '';
  });
  await addFiles([file('a.txt'), file('b.txt')]);
  await expect.poll(() => names('Uploaded files'), { timeout: 10_000 }).toEqual(['a.txt', 'b.txt']);
  await addFiles([file('c.txt')]);
  await expect.poll(() => chat.page.title(), { timeout: 10_000 }).toBe('a.txt b.txt c.txt');
  await chat.page.reload();
  await expect.poll(() => names('Uploaded files'), { timeout: 10_000 }).toEqual(['a.txt', 'b.txt', 'c.txt']);
});
