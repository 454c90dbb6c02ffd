import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { type ProgramError, runProgram } from '../kernel/run-program.js';
import type { Notice, Notices } from './desktop.js';

type End = 'clicked' | 'closed';

/** A program that shows one notice, and ends with it. Texts reach it as whole arguments. */
interface Helper {
  readonly program: string;
  args(notice: Notice): readonly string[];
  /** What became of the notice; undefined when it was not shown. */
  endOf(output: string, exitCode: number): End | undefined;
}

/**
 * Programs inside the package `node-notifier`. Its own code is not used: a program that the system refuses to start, for
 * another processor or by a rule of the company, would end the whole process.
 */
const packaged = (...path: string[]) =>
  join(dirname(createRequire(import.meta.url).resolve('node-notifier/package.json')), 'vendor', ...path);

/** `terminal-notifier` takes what looks like a list for one, unless it is in quotes. */
const quoted = (text: string) => `"${text.replace(/["\\]/g, '\\$&').replaceAll('\n', '\\n')}"`;

/** Runs on Intel's processors alone, and on others where Rosetta is installed. */
const terminalNotifier = (): Helper => ({
  program: packaged('mac.noindex', 'terminal-notifier.app', 'Contents', 'MacOS', 'terminal-notifier'),
  args: ({ title, body }) => [
    ...['-title', quoted(title), '-message', quoted(body)],
    ...['-sound', 'Bottle', '-timeout', '5', '-json', 'true'],
  ],
  endOf: (output, exitCode) => {
    if (exitCode !== 0) return undefined;
    return /"activationType"\s*:\s*"\w*clicked"/i.test(output) ? 'clicked' : 'closed';
  },
});

/** A part of macOS. It tells no clicks. */
const osascript: Helper = {
  program: 'osascript',
  args: ({ title, body }) => [
    ...['-l', 'JavaScript', '-e'],
    `function run([text]) {
      const { title, body } = JSON.parse(text);
      const app = Application.currentApplication();
      app.includeStandardAdditions = true;
      app.displayNotification(body, { withTitle: title, soundName: 'Bottle' });
    }`,
    JSON.stringify({ title, body }),
  ],
  endOf: (_, exitCode) => (exitCode === 0 ? 'closed' : undefined),
};

const snoreToast = (): Helper => ({
  program: packaged('snoreToast', `snoretoast-${process.arch === 'x64' ? 'x64' : 'x86'}.exe`),
  args: ({ title, body }) => ['-t', title, '-m', body, '-s', 'Notification.Default'],
  endOf: (_, exitCode) => (exitCode === 0 ? 'clicked' : exitCode <= MOST_THAT_WERE_SHOWN ? 'closed' : undefined),
});
/** 1 to 5: hidden, dismissed, timed out, and two of which our notices have nothing. */
const MOST_THAT_WERE_SHOWN = 5;

const DAY_MS = 24 * 60 * 60 * 1_000;

/** Notices of macOS and Windows, by the first of several programs that shows them. They cannot be taken back. */
export function openHelperNotices(system: NodeJS.Platform = process.platform): Notices {
  const helpers = system === 'darwin' ? [terminalNotifier(), osascript] : [snoreToast()];
  return {
    show(notice, { onClicked, onClosed, onFailed }) {
      void showBy(helpers, notice).then((end) => {
        if (end === 'clicked') onClicked();
        if (end) onClosed();
        else onFailed();
      });
      return () => {};
    },
  };
}

async function showBy([helper, ...others]: readonly Helper[], notice: Notice): Promise<End | undefined> {
  if (!helper) return undefined;
  const limits = { timeoutMs: DAY_MS, maxBytes: 2 ** 16 };
  const end = await runProgram(helper.program, { args: helper.args(notice), env: process.env, ...limits }).then(
    ({ stdout }) => helper.endOf(stdout.toString('utf8'), 0),
    ({ output, exitCode }: ProgramError) =>
      exitCode === null ? undefined : helper.endOf(output.stdout.toString('utf8'), exitCode),
  );
  return end ?? showBy(others, notice);
}
