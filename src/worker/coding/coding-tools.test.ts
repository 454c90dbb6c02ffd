import { expect, test, vi } from 'vitest';
import { testAgent } from '../tools/agent.fixture.js';
import { codingEnvironment } from './coding-tools.js';

test('commands find the programs of the user, and no keys, on every system', async () => {
  const { context } = await testAgent();
  const user = { PATH: '/own/bin', PATHEXT: '.EXE;.CMD', SystemRoot: 'C:\\Windows', OPENAI_API_KEY: 'sk-1' };
  for (const [name, value] of Object.entries(user)) vi.stubEnv(name, value);
  for (const system of ['linux', 'darwin', 'win32'] as const) {
    const env = await codingEnvironment(context, system);
    expect(env.PATH).toMatch(/^\/own\/bin/);
    expect(JSON.stringify(env)).not.toContain('sk-1');
    expect([env.PATHEXT, env.SystemRoot]).toEqual(
      system === 'win32' ? [user.PATHEXT, user.SystemRoot] : [undefined, undefined],
    );
    expect(system === 'win32' ? env.TEMP : env.TMPDIR).toContain(context.cwd); // nothing is left in folders of the system
  }
});
