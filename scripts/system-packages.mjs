// What the system itself must provide, how to tell that it is there, and how Debian and Ubuntu install it.
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const onPath = (names) =>
  names.some((name) =>
    (process.env.PATH ?? '').split(delimiter).some((folder) => {
      try {
        accessSync(join(folder, name), constants.X_OK);
        return true;
      } catch {
        return false; // not there, or not for us to run
      }
    }),
  );

const browsers = JSON.parse(readFileSync(new URL('../src/platform/linux-browsers.json', import.meta.url), 'utf8'));

/** Ubuntu's package "chromium" is none, but a snap, which may do less than other browsers. */
const hasSnaps = existsSync('/usr/bin/snap');

const needs = [
  {
    what: `a browser that shows the window (${hasSnaps ? 'Chrome, from google.com/chrome' : 'Chrome, Edge, Chromium or Brave'})`,
    present: () => process.platform !== 'linux' || Boolean(process.env.RURAVO_BROWSER) || onPath(browsers),
    packages: hasSnaps ? [] : ['chromium'],
  },
  {
    what: 'a program that asks for files and folders (zenity or kdialog)',
    present: () => process.platform !== 'linux' || onPath(['zenity', 'kdialog']),
    packages: ['zenity'],
  },
  {
    what: 'a database server to test with',
    present: () => onPath(['postgres', 'pg_ctlcluster']), // Debian keeps the first one elsewhere
    packages: ['postgresql'],
    forTests: true,
  },
  ...[
    {
      what: 'a display for the window tests',
      programs: ['Xvfb', 'openbox', 'xdotool'],
      packages: ['xvfb', 'openbox', 'xdotool'],
    },
    {
      what: 'a keyring for the tests of saved keys',
      programs: ['gnome-keyring-daemon', 'dbus-run-session'],
      packages: ['gnome-keyring', 'dbus-daemon'],
    },
    {
      what: 'the desktop programs that are tested with',
      programs: ['zenity', 'kdialog', 'xdg-open', 'file'],
      packages: ['zenity', 'kdialog', 'xdg-utils', 'file'],
    },
  ].map(({ programs, ...need }) => ({
    ...need,
    present: () => programs.every((name) => onPath([name])),
    forTests: true,
  })),
];

export const findMissing = ({ forTests }) =>
  needs.filter((need) => (!need.forTests || (forTests && process.platform === 'linux')) && !need.present());

export function installMissing(missing, { say }) {
  if (missing.length === 0) return;
  const packages = [...new Set(missing.flatMap((need) => need.packages))];
  const command = `apt-get install --yes --no-install-recommends ${packages.join(' ')}`;
  const debian = packages.length > 0 && existsSync('/etc/debian_version') && onPath(['apt-get']);
  if (debian && process.getuid?.() === 0) {
    say(`Installing ${packages.join(', ')}…`);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    // After Ctrl+C it goes on by itself and keeps its lock, as does the system's own update.
    const patience = ['-o', 'DPkg::Lock::Timeout=60'];
    const apt = (args, errors) =>
      spawnSync('apt-get', [...patience, ...args], { env, stdio: ['ignore', 'ignore', errors] }).status === 0;
    const install = (errors) => apt(['install', '--yes', '--no-install-recommends', ...packages], errors);
    // The list of packages is fetched only when the one at hand does not do.
    if (install('ignore') || (apt(['update'], 'inherit') && install('inherit'))) {
      return installMissing(
        missing.filter((need) => need.packages.length === 0),
        { say },
      );
    }
  }
  const named = missing.map((need) => need.what).join('; ');
  say(`This computer still lacks ${named}.${debian ? ` To install: sudo ${command}` : ''}`);
}
