/*
 * Keeps what clients send in one table, with the kind telling the reports apart, and gives back
 * the bare contents of one kind. The content is stored unchecked, so whoever reads it must handle
 * any shape.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import type { Player } from '../people/records.ts'

/** Something a client sent that only staff would read. */
interface Report {
  id: string
  kind: 'clip-failures' | 'process-icon'
  userId: string
  createdAt: string
  content: unknown
}

export function createReports({ store, now }: { store: Store; now: () => number }) {
  const reports = store.table<Report>('reports', ({ id }) => id)

  return {
    file({ userId }: Player, kind: Report['kind'], content: unknown) {
      reports.put({ id: randomUUID(), kind, userId, createdAt: new Date(now()).toISOString(), content })
    },
    contentsOf: (kind: Report['kind']) => reports.filter((each) => each.kind === kind).map(({ content }) => content),
  }
}
