import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { programFile } from '../../kernel/program-file.js';
import type { ShippedPlugin } from './plugin-receipts.js';

/** The packages that come with the application. */
export function shippedPlugins(): ShippedPlugin[] {
  const path = fileURLToPath(programFile('web-access', import.meta.url));
  const { name, version } = JSON.parse(readFileSync(join(path, 'package.json'), 'utf8'));
  return [{ id: '58eb187a-bde7-48aa-946a-d4094fc15b37', source: `npm:${name}@${version}`, path }];
}
