import { basename, dirname, isAbsolute } from 'node:path';
import type { DialogProgram, DialogRun } from './system-dialogs.js';

/** The texts come as one JSON argument, so none of them becomes a part of the script. */
const script = (body: string) => `function run([text]) {
  const given = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  return JSON.stringify(${body});
}`;

function runOf<Answer>(body: string, given: object, read: DialogRun<Answer>['read']): DialogRun<Answer> {
  return { args: ['-l', 'JavaScript', '-e', script(body), JSON.stringify(given)], read };
}

/** The dialogs of macOS. */
export const osascript: DialogProgram = {
  program: 'osascript',
  failed: (exitCode, complaint) => exitCode !== 0 && !complaint.includes('(-128)'), // which is the user's "Cancel"
  pick: ({ kind, many, title, filter }) =>
    runOf(
      `[].concat(app.${kind === 'folder' ? 'chooseFolder' : 'chooseFile'}(given)).map(String)`,
      { withPrompt: title, multipleSelectionsAllowed: many, ofType: filter && [filter.extension] },
      (output, exitCode) => (exitCode === 0 ? JSON.parse(output) : []),
    ),
  save: ({ path, title }) =>
    runOf(
      'String(app.chooseFileName(given.folder ? { ...given.more, defaultLocation: Path(given.folder) } : given.more))',
      {
        more: { withPrompt: title, defaultName: basename(path) },
        folder: isAbsolute(path) ? dirname(path) : undefined,
      },
      (output, exitCode) => (exitCode === 0 ? JSON.parse(output) : null),
    ),
  confirm: ({ message, detail, accept, cancel }) =>
    runOf(
      'app.displayAlert(given.text, given.more).buttonReturned',
      {
        text: message,
        more: { message: detail, buttons: [accept, cancel], defaultButton: cancel, cancelButton: cancel },
      },
      (output, exitCode) => exitCode === 0 && JSON.parse(output) === accept,
    ),
  tell: (title, text) =>
    runOf(
      'app.displayAlert(given.text, given.more)',
      { text: title, more: { message: text, as: 'critical' } },
      () => {},
    ),
};
