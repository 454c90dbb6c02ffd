import { build } from 'esbuild';

/** Makes the text a program at `path`, for tests that end it the hard way. Its imports start at the folder `from`. */
export async function buildProgram(path: string, contents: string, from: string): Promise<string> {
  const stdin = { contents, resolveDir: from };
  await build({ stdin, outfile: path, bundle: true, platform: 'node', format: 'esm' });
  return path;
}
