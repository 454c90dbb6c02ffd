/** Shows the marks that turn round what follows them, so that nobody approves another text than the one that is sent. */
export const asSent = (text: string): string => text.replace(/\u202d|\u202e/g, (mark) => `[U+${codeOf(mark)}]`);

const codeOf = (mark: string) => mark.charCodeAt(0).toString(16).toUpperCase();
