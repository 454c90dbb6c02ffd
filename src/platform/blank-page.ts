import { APPLICATION_NAME } from '../contracts/application.js';

const content = `<title>${APPLICATION_NAME}</title><meta name=color-scheme content="light dark">`;
/**
 * The address of the blank page with which a window starts. It is as dark as the desktop. What stands before the question
 * mark is also the class of the window on X11, and the key under which the browser keeps its place.
 */
export const blankPage = (name: string) => `data:text/html;${name},<?>${content}`;
export const placeKey = (name: string) => `_text/html;${name},<`;

/** What the browser is told of the window with which it starts. */
export const windowArguments = (name: string, debugPort: number | undefined): string[] => [
  `--app=${blankPage(name)}`,
  ...(debugPort ? [`--remote-debugging-port=${debugPort}`] : []),
];
