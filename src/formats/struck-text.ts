/** Stands around what was struck out, as in Markdown: it counts no longer, and would read like the rest. */
export const STRUCK = '~~';
