import { expect, onTestFinished, test, vi } from 'vitest';
import { navigator } from '../chat-host.fixture.js';
import { openChats } from '../store/chats.fixture.js';
import { Staging } from './staging.js';

const { id } = navigator;

test('a batch counts only for the list that it was chosen for, and one is read at a time', async () => {
  const finish: (() => void)[] = [];
  class SlowReader {
    result = `data:;base64,${btoa('text')}`;
    onload = () => {};
    readAsDataURL = () => void finish.push(() => this.onload());
  }
  vi.stubGlobal('FileReader', SlowReader);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { chats, chat } = openChats();
  const staging = new Staging(chats, id);
  const file = (name: string) => new File(['text'], name);
  const add = async (name: string, meanwhile: () => unknown) => {
    const added = staging.addFiles([file(name)]);
    await meanwhile();
    finish.pop()?.();
    await added;
    return chat().draftFiles.map((staged) => staged.name);
  };

  expect(await add('a.txt', () => staging.addFiles([file('b.txt')]))).toEqual(['a.txt']);
  expect(await add('c.txt', () => chats.setFiles(id, []))).toEqual([]);
  expect(await add('d.txt', () => void chats.send(navigator, 'Saved task', 'activation'))).toEqual([]);
});

test('images that could not be taken are told of, although the file beside them was', async () => {
  class Reader {
    result = `data:;base64,${btoa('text')}`;
    onload = () => {};
    readAsDataURL = () => queueMicrotask(() => this.onload());
  }
  vi.stubGlobal('FileReader', Reader);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { chats, chat } = openChats();
  const staging = new Staging(chats, id);
  const images = Array.from({ length: 5 }, (_, index) => new File(['x'], `${index}.png`));
  await staging.drop([...images, new File(['text'], 'a.txt')]);
  expect([chat().draftFiles.length, staging.state.error]).toEqual([1, 'Attach up to 4 images per message.']);
});
