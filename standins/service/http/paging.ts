/** One page of a list, as paged answers give it. */
export function pageOf<Row, View>(rows: readonly Row[], query: URLSearchParams, view: (row: Row) => View) {
  const size = Math.min(Math.max(Number(query.get('size')) || 20, 1), 100)
  const number = Math.max(Number(query.get('page')) || 0, 0)
  return {
    content: rows.slice(number * size, (number + 1) * size).map(view),
    page: { number, size, totalElements: rows.length, totalPages: Math.ceil(rows.length / size) },
  }
}
