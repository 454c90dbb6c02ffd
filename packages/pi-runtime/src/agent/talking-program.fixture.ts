import { randomUUID } from 'node:crypto';
import { writeSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { SessionManager } from '../session/manager.js';
import type { StreamFunction } from '../types.js';
import { scriptedModel, scriptedSession } from './scripted-session.fixture.js';

/** For tests that kill it: talks without end, and tells on its output what a listener has heard. */
const [folder = '', mode = ''] = process.argv.slice(2);

const counting: StreamFunction = async function* () {
  for (let count = 0; ; count++) {
    yield { type: 'text_delta', index: 0, delta: `${count} ` };
    await nextTurn();
  }
};
const { session } = scriptedSession(mode === 'counts' ? [counting] : [], {
  manager: SessionManager.create('/', folder, { id: 'a-conversation' }),
  model: { ...scriptedModel, contextWindow: 1e12 },
});
session.subscribe((event) => {
  if (mode === 'counts') {
    if (event.type === 'message_update' && event.part.type === 'text_delta') writeSync(1, `${event.part.delta}\n`);
  } else if (event.type === 'message_end' && event.message.role === 'user') {
    writeSync(1, `${String(event.message.content).slice(0, 36)}\n`);
  }
});
for (;;) await session.prompt(`${randomUUID()}${'x'.repeat(1_000_000)}.`);
