const PAGE_SIZE = 50

/** Reads a list to its end, for screens that search and sort all of it. An entry that moves meanwhile stands in it once. */
export async function readAllPages<Item>(
  read: (page: number, size: number) => Promise<readonly Item[]>,
  idOf: (item: Item) => string,
): Promise<readonly Item[]> {
  const items = new Map<string, Item>()
  for (let page = 0; ; page++) {
    const known = items.size
    const answer = await read(page, PAGE_SIZE)
    for (const item of answer) items.set(idOf(item), item)
    if (answer.length < PAGE_SIZE || items.size === known) return [...items.values()]
  }
}
