import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { FileFilter } from '../desktop.js';
import type { DialogProgram } from './system-dialogs.js';

const titleOf = (title = '') => (title ? [`--title=${title}`] : []);
const filterOf = (filter?: FileFilter) => (filter ? [`${filter.name} (*.${filter.extension})`] : []);

/** Addresses instead of paths: a name that holds a line break stays in one line. */
const pathsOf = (output: string) => output.split('\n').flatMap((address) => (address ? [fileURLToPath(address)] : []));

/** Marked as rich text, since a plain one that looks like it would be taken for it. A larger detail would have to be scrolled. */
const richText = (text: string, detail = '') =>
  `<qt style="white-space: pre-wrap">${escaped(text)}${detail && `<br><br><small>${escaped(detail)}</small>`}</qt>`;
const escaped = (text: string) =>
  text.replace(/[&<>\\]/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('\n', '<br>');
/** The dialog would take double quotes for the marks around each of several names. */
const proposal = (path: string) => join(isAbsolute(path) ? '' : homedir(), path.replaceAll('"', "'"));
const label = (text: string) => text.replaceAll('&', '&&');
const lostDisplay = /^kdialog: |connection (?:broke|experienced)|fatal IO error/m;

/** The dialogs of KDE. */
export const kdialog: DialogProgram = {
  program: 'kdialog',
  failed: (exitCode) => exitCode > 2, // which is "Cancel"
  pick: ({ kind, many, title, filter }) => ({
    args:
      kind === 'folder'
        ? [...titleOf(title), '--getexistingdirectory', homedir()]
        : [
            ...titleOf(title),
            ...(many ? ['--multiple', '--separate-output'] : []),
            ...['--getopenurl', homedir(), ...filterOf(filter)],
          ],
    read: (output, exitCode) => {
      if (exitCode !== 0) return [];
      return kind === 'folder' ? [output.replace(/\n$/, '')] : pathsOf(output);
    },
  }),
  save: ({ path, title, filter }) => ({
    args: [...titleOf(title), '--getsaveurl', proposal(path), ...filterOf(filter)],
    read: (output, exitCode) => (exitCode === 0 ? (pathsOf(output)[0] ?? null) : null),
  }),
  // Enter presses "yes" and Escape neither, so that "yes" has to be the careful answer. "No" ends like a dialog that has
  // lost its display, which complains of that.
  confirm: ({ title, message, detail, accept, cancel }) => ({
    args: [
      ...[`--title=${title}`, `--warningyesno=${richText(message, detail)}`],
      ...[`--yes-label=${label(cancel)}`, `--no-label=${label(accept)}`],
    ],
    env: { QT_FORCE_STDERR_LOGGING: '1', QT_LOGGING_RULES: '' },
    read: (_, exitCode, complaint = '') => exitCode === 1 && !lostDisplay.test(complaint),
  }),
  tell: (title, text) => ({ args: [`--title=${title}`, `--error=${richText(text)}`], read: () => {} }),
};
