/** When the button that had the focus is gone, or behind another tab, the keyboard goes on from the tab in front. */
export function focusTab(): void {
  const { activeElement } = document;
  if (activeElement !== document.body && activeElement?.checkVisibility()) return;
  document.querySelector<HTMLElement>('[role=tab][aria-selected=true]')?.focus();
}
