import { basename, dirname, isAbsolute } from 'node:path';
import { windowsProgram } from '../../kernel/windows-program.js';
import type { FileFilter } from '../desktop.js';
import type { DialogProgram, DialogRun } from './system-dialogs.js';

/** The texts come as JSON in a variable of the environment, so none of them becomes a part of the script. */
const VARIABLE = 'RURAVO_DIALOG';
/** A script that fails ends with 1. */
const CANCELLED = 3;
const start = `$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
$given = $env:${VARIABLE} | ConvertFrom-Json
`;
function runOf<Answer>(body: string, given: object, read: DialogRun<Answer>['read']): DialogRun<Answer> {
  const encoded = Buffer.from(start + body, 'utf16le').toString('base64');
  return {
    args: ['-NoProfile', '-NonInteractive', '-STA', '-EncodedCommand', encoded],
    env: { [VARIABLE]: JSON.stringify(given) },
    read,
  };
}

/** Opens behind other windows unless it has an owner in front of them. */
const fileDialog = (type: string, result: string) => `
$dialog = New-Object System.Windows.Forms.${type}
foreach ($one in $given.psobject.Properties) { $dialog.($one.Name) = $one.Value }
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($owner) -ne 'OK') { exit ${CANCELLED} }
ConvertTo-Json @(${result})`;

const messageBox = (buttons: string) => `
$answer = [System.Windows.Forms.MessageBox]::Show($given.text, $given.title, ${buttons}, 'ServiceNotification')
if ($answer -ne 'OK') { exit ${CANCELLED} }`;

const filterOf = (filter?: FileFilter) => (filter ? { Filter: `${filter.name}|*.${filter.extension}` } : {});

/** The dialogs of Windows. */
export const powershell: DialogProgram = {
  program: windowsProgram('System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe'),
  failed: (exitCode) => exitCode !== 0 && exitCode !== CANCELLED,
  pick: ({ kind, many, title = '', filter }) => {
    const read = (output: string, exitCode: number) => (exitCode === 0 ? JSON.parse(output) : []);
    return kind === 'folder'
      ? runOf(fileDialog('FolderBrowserDialog', '$dialog.SelectedPath'), { Description: title }, read)
      : runOf(
          fileDialog('OpenFileDialog', '$dialog.FileNames'),
          { Title: title, Multiselect: many, ...filterOf(filter) },
          read,
        );
  },
  save: ({ path, title = '', filter }) =>
    runOf(
      fileDialog('SaveFileDialog', '$dialog.FileName'),
      {
        Title: title,
        FileName: basename(path),
        ...(isAbsolute(path) ? { InitialDirectory: dirname(path) } : {}),
        ...filterOf(filter),
      },
      (output, exitCode) => (exitCode === 0 ? JSON.parse(output)[0] : null),
    ),
  // The buttons are the system's "OK" and "Cancel". A single letter would press its "Yes" or "No".
  confirm: ({ title, message, detail }) =>
    runOf(
      messageBox("'OKCancel', 'Warning', 'Button2'"),
      { title, text: `${message}\n\n${detail}` },
      (_, exitCode) => exitCode === 0,
    ),
  tell: (title, text) => runOf(messageBox("'OK', 'Error', 'Button1'"), { title, text }, () => {}),
};
