import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';

test('an installed runtime takes the place of the one that ships, and brings its own packages', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'binding-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const install = async (root: string, name: string, source: string) => {
    const place = join(folder, root, 'node_modules', name);
    await mkdir(place, { recursive: true });
    await writeFile(join(place, 'package.json'), JSON.stringify({ name, type: 'module', exports: './index.js' }));
    await writeFile(join(place, 'index.js'), source);
  };
  await install('app', '@ulmira/pi-runtime', "export default 'shipped'");
  await install('app', 'zod', "export default 'of the application'");
  await install('1.5.0', '@ulmira/pi-runtime', "import zod from 'zod'; export default 'installed with zod ' + zod;");
  await install('1.5.0', 'zod', "export default 'of the runtime'");

  const program = join(folder, 'app', 'program.mjs');
  const contents = `
    import { bindPiRuntime } from './pi-binding.js';
    bindPiRuntime(process.argv[2]);
    const { default: runtime } = await import('@ulmira/pi-runtime');
    const { default: zod } = await import('zod');
    console.log(runtime + ', zod ' + zod);`;
  const stdin = { contents, resolveDir: import.meta.dirname };
  await build({ stdin, outfile: program, bundle: true, platform: 'node', format: 'esm', packages: 'external' });
  expect(await promisify(execFile)(process.execPath, [program, join(folder, '1.5.0')])).toEqual({
    stdout: 'installed with zod of the runtime, zod of the application\n',
    stderr: '', // Node would warn here of ways that it will give up
  });
});
