import { onTestFinished, vi } from 'vitest';
import { FakeHost } from '../../shared/bridge.fixture.js';
import { fakeChats } from '../../shared/chat-store.fixture.js';
import { register } from '../registry.js';
import { Root } from './root.js';

const nothing = () => null;
const dialog = { title: '', Dialog: nothing };
const registry = register([
  ...['output', 'connections', 'configuration'].map((id) => ({ tab: { id, label: '', Panel: nothing } })),
  { dialogs: { agentSettings: dialog, analysis: dialog, preview: dialog } },
]);

/** A root that has been started, its host and its window. */
export function startRoot(host = new FakeHost()) {
  const window = new EventTarget();
  const dialogs = { open: false };
  const made: ReturnType<typeof fakeChats>[] = [];
  const createChats = () => {
    const chats = fakeChats();
    made.push(chats);
    return chats;
  };
  const root = new Root(host.api, { registry, createChats, window, isDialogOpen: () => dialogs.open });
  onTestFinished(root.start());
  return {
    host,
    root,
    window,
    dialogs,
    made,
    state: () => root.store.state,
    /** Everything that was started has ended, and so has whatever followed from it. */
    settle: () => vi.advanceTimersByTimeAsync(100),
  };
}

/** An answer that arrives when the test says so. */
export function held<Value>() {
  let release: (value: Value) => void = () => {};
  const answer = new Promise<Value>((resolve) => {
    release = resolve;
  });
  return { answer, release };
}
