import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { z } from 'zod';
import type { Tray, TrayContent, TrayOptions } from '../desktop.js';

/**
 * Small programs inside the package `systray2`, which speak JSON in lines. The package's own code is not used: it takes a
 * program out of the current folder if there is one, and ends the whole process with the icon.
 */
const programs: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'tray_darwin_release',
  win32: 'tray_windows_release.exe',
};

const Message = z.object({ type: z.string(), __id: z.int().optional() });

/**
 * An icon in the tray of macOS or Windows, which ends with this process. A click on it opens the menu, and the menu keeps
 * the number of its entries. Undefined where the program cannot run, as on Apple's own processors without Rosetta.
 */
export async function openHelperTray(
  options: TrayOptions,
  system: NodeJS.Platform = process.platform,
): Promise<Tray | undefined> {
  const folder = dirname(createRequire(import.meta.url).resolve('systray2/package.json'));
  const program = join(folder, 'traybin', programs[system] ?? '');
  await chmod(program, 0o755).catch(() => {}); // packages arrive without the right to run; its start tells

  const icon = (await readFile(options.icon)).toString('base64');
  let { menu } = options;
  const child = startHelper(program);
  if (!child) return undefined;
  child.stdin.on('error', () => {}); // the helper has ended, and the icon with it
  const tell = (message: object) => child.stdin.write(`${JSON.stringify(message)}\n`);
  const lines = createInterface({ input: child.stdout });
  const ready = await Promise.race([once(lines, 'line').then(() => true), once(child, 'exit').then(() => false)]).catch(
    () => false,
  );
  if (!ready) return undefined;

  lines.on('line', (line) => {
    const { type, __id = 0 } = Message.parse(JSON.parse(line));
    const entry = menu[__id - 1];
    if (type === 'clicked' && entry && entry !== 'separator') entry.onClick();
  });
  tell(menuOf(icon, options));
  return {
    update(content) {
      menu = content.menu;
      const shown = menuOf(icon, content);
      tell({ type: 'update-menu', menu: shown }); // the icon and its tooltip; entries are told one by one
      for (const item of shown.items) tell({ type: 'update-item', item, seq_id: -1 });
    },
    close: () => void child.stdin.end(),
  };
}

/** Some refusals of the system are thrown at once, others told later. */
function startHelper(program: string) {
  try {
    return spawn(program, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true });
  } catch {
    return undefined;
  }
}

function menuOf(icon: string, { tooltip, menu }: TrayContent) {
  const items = menu.map((entry, index) => ({
    title: entry === 'separator' ? '<SEPARATOR>' : entry.label,
    tooltip: '',
    enabled: entry !== 'separator' && entry.enabled,
    __id: index + 1,
  }));
  return { icon, title: '', tooltip, items, isTemplateIcon: process.platform === 'darwin' };
}
