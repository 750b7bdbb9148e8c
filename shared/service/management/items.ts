/** The form in which the console's newer lists come. */
export interface ItemsPage<Item> {
  readonly items: readonly Item[]
  readonly total: number
}
