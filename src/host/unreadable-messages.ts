/**
 * Whatever runs in a worker can write into its channel. What is no message there, Node throws where nobody can catch
 * it, and then reads on; so the host goes on too.
 */
export function outliveUnreadableMessages(): void {
  process.on('uncaughtException', (error) => {
    console.error(error);
    if (!error?.stack?.includes('parseChannelMessages')) process.exit(1); // as without this listener
  });
}
