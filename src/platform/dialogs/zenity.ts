import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import type { FileFilter } from '../desktop.js';
import type { DialogProgram } from './system-dialogs.js';

/** No path holds two slashes in a row, while a name may hold any other sign, line breaks included. */
const separator = '//';
const withoutEnd = (output: string) => output.replace(/\n$/, '');

const titleOf = (title = '') => (title ? [`--title=${title}`] : []);
const filterOf = (filter?: FileFilter) => (filter ? [`--file-filter=${filter.name} | *.${filter.extension}`] : []);

/** A single underscore would mark the letter that follows as the key of the button. */
const label = (text: string) => text.replaceAll('_', '__');

/** With a mere name, the dialog would open in the folder that the application was started in. */
const proposal = (path: string) => `--filename=${isAbsolute(path) ? path : join(homedir(), path)}`;

/** The dialogs of GTK. */
export const zenity: DialogProgram = {
  program: 'zenity',
  // Without a display, it ends like one that was cancelled.
  failed: (exitCode, complaint) => exitCode > 1 || /(?:cannot|Failed to) open display/.test(complaint),
  otherwise: { LC_ALL: 'C.UTF-8' }, // where the language of the user is not installed, it takes nothing but ASCII
  pick: ({ kind, many, title, filter }) => ({
    args: [
      ...['--file-selection', proposal('./')],
      ...(kind === 'folder' ? ['--directory'] : []),
      ...(many ? ['--multiple', `--separator=${separator}`] : []),
      ...titleOf(title),
      ...filterOf(filter),
    ],
    read: (output, exitCode) => (exitCode === 0 ? withoutEnd(output).split(separator) : []),
  }),
  save: ({ path, title, filter }) => ({
    args: [
      ...['--file-selection', '--save', '--confirm-overwrite', proposal(path)],
      ...titleOf(title),
      ...filterOf(filter),
    ],
    read: (output, exitCode) => (exitCode === 0 ? withoutEnd(output) : null),
  }),
  confirm: ({ title, message, detail, accept, cancel }) => ({
    args: [
      ...['--question', '--default-cancel', '--no-markup', `--title=${title}`, `--text=${message}\n\n${detail}`],
      ...[`--ok-label=${label(accept)}`, `--cancel-label=${label(cancel)}`],
    ],
    read: (_, exitCode) => exitCode === 0,
  }),
  tell: (title, text) => ({ args: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`], read: () => {} }),
};
