const MAX_SIZE = 100

function spanOf(query: URLSearchParams, usualSize: number) {
  const size = Math.min(Math.max(Math.trunc(Number(query.get('size'))) || usualSize, 1), MAX_SIZE)
  const number = Math.max(Math.trunc(Number(query.get('page'))) || 0, 0)
  return { size, number }
}

/** The rows of one page, for lists that are sent without a total. */
export function rowsOfPage<Row>(rows: readonly Row[], query: URLSearchParams, usualSize = 20): Row[] {
  const { size, number } = spanOf(query, usualSize)
  return rows.slice(number * size, (number + 1) * size)
}

/** One page of a list with its total, in the usual format. */
export function pageOf<Row, View>(rows: readonly Row[], query: URLSearchParams, view: (row: Row) => View) {
  const { size, number } = spanOf(query, 20)
  return {
    content: rowsOfPage(rows, query).map(view),
    page: { number, size, totalElements: rows.length, totalPages: Math.ceil(rows.length / size) },
  }
}

/** One page in the form that the newer lists of the management console expect. */
export const itemsOf = <Row, View>(rows: readonly Row[], query: URLSearchParams, view: (row: Row) => View) => ({
  items: rowsOfPage(rows, query).map(view),
  total: rows.length,
})

/** Sorts the rows as `sort` asks for, such as "rating,desc". With several, the first one counts most. */
export function sorted<Row extends object>(rows: readonly Row[], query: URLSearchParams): readonly Row[] {
  const orders = query.getAll('sort').map((order) => order.split(','))
  if (orders.length === 0) return rows
  return rows.toSorted((a, b) => {
    for (const [field = '', direction] of orders) {
      const [one, other] = [valueOf(a, field), valueOf(b, field)]
      if (one !== other) return (one < other ? -1 : 1) * (direction === 'desc' ? -1 : 1)
    }
    return 0
  })
}

const valueOf = (row: object, field: string): string | number =>
  Object.hasOwn(row, field) ? (row as Record<string, string | number>)[field]! : ''
