import { isRecord } from '../../../../shared/is-record.ts'

export const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

interface Piece {
  id: string
}
const isPieces = (value: unknown): value is readonly Piece[] =>
  Array.isArray(value) && value.every((piece) => isRecord(piece) && typeof piece['id'] === 'string')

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

/** Two have changed `base`: the answer has the changes of both, and `mine` where they changed the same. */
export function mergeEdits(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(mine, base)) return theirs
  if (isSame(theirs, base)) return mine
  if (isPieces(base) && isPieces(mine) && isPieces(theirs)) return mergePieces(base, mine, theirs)
  if (!isRecord(base) || !isRecord(mine) || !isRecord(theirs)) return mine
  const fields = Object.keys({ ...theirs, ...mine }).map(
    (name) => [name, mergeEdits(base[name], mine[name], theirs[name])] as const,
  )
  return Object.fromEntries(fields.filter(([, field]) => field !== undefined))
}
