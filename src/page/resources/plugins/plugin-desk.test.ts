import { expect, onTestFinished, test } from 'vitest';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { PluginDesk, type Receipt } from './plugin-desk.js';

const receipt = (id: string, status: Receipt['status'] = 'installed'): Receipt => ({
  ...{ id, status, source: `npm:${id}`, enabled: true, message: '', createdAt: '', updatedAt: '' },
});

/** A host with seven packages, newest first. */
async function openDesk() {
  const host = new FakeHost();
  const all = Array.from({ length: 7 }, (_, number) => receipt(`${number}`));
  Object.assign(host.answers, {
    'pi.plugins.list': ({ offset = 0 }) => ({
      items: all.slice(offset, offset + 5),
      nextOffset: offset + 5 < all.length ? offset + 5 : null,
    }),
    'pi.plugins.install': ({ source }) => {
      const added = { ...receipt(crypto.randomUUID(), 'installing'), source };
      all.unshift(added);
      return added;
    },
  } satisfies FakeHost['answers']);
  const desk = new PluginDesk(host.api);
  onTestFinished(desk.start());
  await expect.poll(() => desk.state.page?.items).toHaveLength(5);
  return { host, desk };
}

test('an installation shows on the first page; what is no source is not sent', async () => {
  const { host, desk } = await openDesk();
  await desk.turn(5);
  expect(desk.state.page?.items).toHaveLength(2);
  desk.set({ source: 'tools' });
  await desk.install();
  expect(desk.state).toMatchObject({ source: 'tools', offset: 5, error: expect.stringContaining('npm:package') });
  expect(host.count('pi.plugins.install')).toBe(0);
  desk.set({ source: 'pi install npm:tools' });
  await desk.install();
  expect(desk.state).toMatchObject({
    source: '',
    offset: 0,
    error: '',
    page: { items: [{ source: 'npm:tools' }, {}, {}, {}, {}] },
  });
});

test('a page that comes after the user has turned back never shows', async () => {
  const { host, desk } = await openDesk();
  const { 'pi.plugins.list': list } = host.answers;
  let answer = () => {};
  host.answers['pi.plugins.list'] = async (input) => {
    if (input.offset === 5) {
      await new Promise<void>((resolve) => {
        answer = resolve;
      });
    }
    return list?.(input) ?? refusal('INTERNAL_ERROR', 'pi.plugins.list');
  };
  const seen = new Set<string | undefined>();
  desk.subscribe(() => seen.add(desk.state.page?.items[0]?.id));
  const turns = [desk.turn(5), desk.turn()];
  answer();
  await Promise.all(turns);
  expect([...seen]).toEqual(['0']);
});

test('the reason of a failed reading stays until the user has asked again', async () => {
  const { host, desk } = await openDesk();
  const { 'pi.plugins.list': list } = host.answers;
  host.answers['pi.plugins.list'] = () => Promise.reject(new Error('Gone.'));
  await desk.turn(5);
  expect(desk.state).toMatchObject({
    error: 'Plugin status unavailable. Retry to refresh.',
    page: { items: [{ id: '0' }, {}, {}, {}, {}] },
  });
  Object.assign(host.answers, { 'pi.plugins.list': list });
  await desk.turn(5);
  expect(desk.state).toMatchObject({
    error: expect.stringContaining('unavailable'),
    page: { items: [{ id: '5' }, {}] },
  });
  await desk.refresh();
  expect(desk.state.error).toBe('');
});
