import { useSyncExternalStore } from 'react';

/** A store as those see it who only read. */
export interface Facts<State> {
  readonly state: Readonly<State>;
  readonly subscribe: (listener: () => void) => () => void;
}

/** Facts that live outside the views. A change replaces the state by a copy, so that views compare by identity. */
export class Store<State extends object> implements Facts<State> {
  #state: State;
  readonly #listeners = new Set<() => void>();

  constructor(initial: State) {
    this.#state = initial;
  }

  get state(): Readonly<State> {
    return this.#state;
  }

  /** Tells nobody when every value is the one already there. */
  set(patch: Partial<State>): void {
    const changed = (Object.keys(patch) as (keyof State)[]).some((key) => !Object.is(patch[key], this.#state[key]));
    if (!changed) return;
    this.#state = { ...this.#state, ...patch };
    for (const listener of [...this.#listeners]) listener();
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };
}

/** The value at hand while a new one says the same: an unchanged answer draws nothing. */
export const kept = <Value>(last: Value | undefined, next: Value): Value =>
  last !== undefined && JSON.stringify(last) === JSON.stringify(next) ? last : next;

/**
 * Draws the view again only when what it selects has changed. The selector picks what is there; an object that it
 * makes anew each time would never settle.
 */
export const useStore = <State, Part>(store: Facts<State>, select: (state: Readonly<State>) => Part): Part =>
  useSyncExternalStore(store.subscribe, () => select(store.state));
