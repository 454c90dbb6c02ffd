/** The button that had the focus is gone, or behind another tab. */
export function isFocusLost(): boolean {
  const { activeElement } = document;
  return !activeElement || activeElement === document.body || !activeElement.checkVisibility();
}

/** The keyboard goes on from the tab in front, unless it has a place. */
export function focusTab(): void {
  if (isFocusLost()) document.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus();
}
