/**
 * The address as the URL standard writes it, if the system's browser may open it: one of the web, with neither a user
 * name nor a password.
 */
export function webLink(text = ''): string | undefined {
  if (!URL.canParse(text)) return undefined;
  const { protocol, username, password, href } = new URL(text);
  return /^https?:$/.test(protocol) && !username && !password ? href : undefined;
}
