/** For zod. Given as a mere text, it would keep the checks of the whole document from running. */
export const issue = (message: string, ...path: string[]) => ({ code: 'custom' as const, message, path });
