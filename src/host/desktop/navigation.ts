import type { NavigationTarget } from '../../contracts/page-bridge.js';

/** Keeps where a clicked notice leads to until the page of the main window can go there. */
export class Navigation {
  #target: NavigationTarget | undefined;
  #isReady = false;

  constructor(private readonly send: (target: NavigationTarget) => void) {}

  /** Only the latest counts; a notice that leads nowhere takes the one before back. */
  set(target: NavigationTarget | undefined): void {
    this.#target = target;
  }

  /** A page that loads has no listeners yet. */
  pageLoads(): void {
    this.#isReady = false;
  }

  pageIsReady(): void {
    this.#isReady = true;
    this.deliver();
  }

  deliver(): void {
    if (!this.#isReady || !this.#target) return;
    this.send(this.#target);
    this.#target = undefined;
  }
}
