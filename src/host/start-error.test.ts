import { expect, test } from 'vitest';
import { StartError } from './start-error.js';

const fault = (code: string, message: string, path?: string) =>
  Object.assign(new Error(`${code}: ${message}, open`), { code, path });

test.each([
  ['agents', fault('ENOSPC', 'no space left on device'), 'The disk is full. Make room on it, then retry.'],
  ['other', fault('EROFS', 'read-only file system', '/data'), '/data: read-only file system'],
  [
    'folder',
    fault('EACCES', 'permission denied', '/data'),
    /name another folder in RURAVO_DATA_DIR\.\n\n\/data: permission denied$/,
  ],
] as const)(
  'where "%s" does not open because of the disk, the user reads what to do, and no codes',
  (part, cause, text) => {
    expect(new StartError(part, cause).text).toMatch(text);
    expect(new StartError(part, cause).message).not.toContain(cause.code);
  },
);
