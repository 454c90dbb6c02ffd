/** As the `ref` of what appears because of a click: it may lie below what is shown. */
export const intoView = (element: HTMLElement | null): void => void element?.scrollIntoView({ block: 'nearest' });
