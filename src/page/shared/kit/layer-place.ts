import { createContext } from 'react';

/**
 * Where menus, lists and dialogs are put that open above the page: into the body, unless a modal element of the browser's
 * own covers that. What stands outside such an element can neither be seen nor used.
 */
export const LayerPlace = createContext<HTMLElement | null>(null);
