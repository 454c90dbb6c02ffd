import { join } from 'node:path';

/** A program that comes with Windows, which would look for a bare name in the current folder first. */
export const windowsProgram = (...path: string[]): string => join(process.env.SystemRoot ?? 'C:\\Windows', ...path);
