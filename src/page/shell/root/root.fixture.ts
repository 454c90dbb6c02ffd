import { onTestFinished, vi } from 'vitest';
import { FakeHost } from '../../shared/bridge.fixture.js';
import type { ChatStore } from '../../shared/chat-store.js';
import { register } from '../registry.js';
import { Root } from './root.js';

const nothing = () => null;
const dialog = { title: '', Dialog: nothing };
const registry = register([
  ...['output', 'connections', 'configuration'].map((id) => ({ tab: { id, label: '', Panel: nothing } })),
  { dialogs: { agentSettings: dialog, analysis: dialog, preview: dialog } },
]);

/** Conversations that remember what was asked of them. */
function fakeChats(): ChatStore & { states: Record<string, { status: 'idle' | 'running'; draft: string }> } {
  const states: Record<string, { status: 'idle' | 'running'; draft: string }> = {};
  const get = (id: string) => {
    states[id] ??= { status: 'idle', draft: '' };
    return states[id];
  };
  return {
    states,
    contextEpoch: 0,
    onHandoff: undefined,
    get,
    setDraft: vi.fn((id, text) => {
      get(id).draft = text;
    }),
    keepDrafts: vi.fn(),
    prefillSuggestion: vi.fn(),
    setConnectionIds: vi.fn(),
    send: vi.fn(async () => {}),
    newSession: vi.fn(async () => true),
    reconcileSession: vi.fn(),
    externalSession: vi.fn(),
  };
}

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
