/**
 * Whatever runs in a worker can write into its channel. Where that is no message, Node throws what nobody can catch,
 * and then reads on; so the host goes on too.
 */
export function outliveUnreadableMessages(): void {
  process.on('uncaughtException', (error) => {
    console.error(error);
    if (!error?.stack?.includes('parseChannelMessages')) process.exit(1); // as without this listener
  });
}
