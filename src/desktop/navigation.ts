import type { NavigationTarget } from '../contracts/desktop/page-bridge.js';

/** Keeps where a clicked notice leads to until the page of the main window can go there. */
export class Navigation {
  /** Only the latest counts. */
  target: NavigationTarget | undefined;
  /** Whether the page has listeners; one that loads has none yet. */
  pageIsReady = false;

  constructor(private readonly send: (target: NavigationTarget) => void) {}

  deliver(): void {
    if (!this.pageIsReady || !this.target) return;
    this.send(this.target);
    this.target = undefined;
  }
}
