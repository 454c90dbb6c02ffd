/** The results in the order of the items. So many tasks run at a time, and after a failure no further one begins. */
export async function sideBySide<Item, Result>(
  items: readonly Item[],
  task: (item: Item) => Promise<Result>,
  atOnce = 32,
): Promise<Result[]> {
  const results: Result[] = [];
  let begun = 0;
  const work = async () => {
    for (let index = begun++; index < items.length; index = begun++) results[index] = await task(items[index] as Item);
  };
  try {
    await Promise.all(Array.from({ length: atOnce }, work));
  } finally {
    begun = items.length;
  }
  return results;
}
