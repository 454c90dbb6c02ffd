import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { testAgent } from '../tools/agent.fixture.js';
import { codingEnvironment } from './coding-tools.js';

afterEach(() => vi.unstubAllEnvs());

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

test('commits are made in the name that the user has given to each repository, or to all', async () => {
  const { context, workspace } = await testAgent({
    '.gitconfig': '[user]\nname = Ana\nemail = ana@example.com\n',
    'own/a': '',
    'other/a': '',
  });
  vi.stubEnv('HOME', workspace);
  vi.stubEnv('USERPROFILE', workspace);
  const coding = { projectDirectory: workspace, packages: [], skills: [], extensions: [] };
  const env = await codingEnvironment({ ...context, coding });
  const git = (folder: string, ...args: string[]) =>
    execFileSync('git', args, { cwd: join(workspace, folder), encoding: 'utf8', env });
  const author = (folder: string) => git(folder, 'var', 'GIT_AUTHOR_IDENT').replace(/ \d.*\s*$/, '');
  git('own', 'init', '-q');
  git('own', 'config', 'user.email', 'ana@work.example');
  git('other', 'init', '-q');
  expect([author('own'), author('other')]).toEqual(['Ana <ana@work.example>', 'Ana <ana@example.com>']);
});
