import { isRecord } from '../../../../shared/is-record.ts'

export const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

type List = readonly unknown[]
interface Piece {
  id: string
}
const isPieces = (list: List): list is readonly Piece[] =>
  list.every((piece) => isRecord(piece) && typeof piece['id'] === 'string')

function mergePieces(base: readonly Piece[], mine: readonly Piece[], theirs: readonly Piece[]) {
  const within = (pieces: readonly Piece[], { id }: Piece) => pieces.find((piece) => piece.id === id)
  const kept = mine.flatMap((piece) => {
    const [old, other] = [within(base, piece), within(theirs, piece)]
    if (!old) return [piece]
    if (!other) return isSame(piece, old) ? [] : [piece]
    return [mergeEdits(old, piece, other)]
  })
  return [...kept, ...theirs.filter((piece) => !within(base, piece) && !within(mine, piece))]
}

/**
 * Merges two lists. Rules have no ids, so those at the same place are taken for the same one, unless some were removed.
 * Plain names can only be added or removed.
 */
function mergeList(base: List, mine: List, theirs: List) {
  const isLonger = base.every(isRecord) && Math.min(mine.length, theirs.length) >= base.length
  const paired = isLonger ? base.length : 0
  const [own, others] = [mine.slice(paired), theirs.slice(paired)]
  const has = (list: List, entry: unknown) => list.some((each) => isSame(each, entry))
  return [
    ...base.slice(0, paired).map((entry, index) => mergeEdits(entry, mine[index], theirs[index])),
    ...own.filter((entry) => !has(base, entry) || has(others, entry)),
    ...others.filter((entry) => !has(base, entry) && !has(own, entry)),
  ]
}

/** A three-way merge: returns `base` with the changes of both sides. Where both have changed the same, `mine` wins. */
export function mergeEdits(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(mine, base)) return theirs
  if (isSame(theirs, base)) return mine
  if (Array.isArray(base) && Array.isArray(mine) && Array.isArray(theirs))
    return [base, mine, theirs].every(isPieces) ? mergePieces(base, mine, theirs) : mergeList(base, mine, theirs)
  if (!isRecord(base) || !isRecord(mine) || !isRecord(theirs)) return mine
  if (!Object.keys(mine).some((name) => name in theirs)) return mine // different conditions can't be merged
  const fields = Object.keys({ ...theirs, ...mine }).map(
    (name) => [name, mergeEdits(base[name], mine[name], theirs[name])] as const,
  )
  return Object.fromEntries(fields.filter(([, field]) => field !== undefined))
}
