import { join } from 'node:path';
import type { Desktop } from '../platform/desktop.js';
import type { PathDialogs } from './windows/path-dialogs.js';

/** What the desktop does for outputs, reports and skills. */
export const outputDesktop = (system: Desktop, paths: PathDialogs) => ({
  reports: {
    downloads: system.downloads,
    savePath: (name: string) => paths.saveReport(name),
    pdf: system.printPdf,
    open: system.openFile,
    reveal: system.revealFile,
  },
  savePath: (name: string) => paths.saveOutput(name),
  reveal: system.revealFile,
  async openSkillEditor(folder: string): Promise<void> {
    const skill = join(folder, 'SKILL.md');
    await system.revealFile(skill).catch(() => {}); // there may be an editor without a file manager
    await system.editText(skill);
  },
});
export type OutputDesktop = ReturnType<typeof outputDesktop>;
