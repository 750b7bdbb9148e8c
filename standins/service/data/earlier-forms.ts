import { sampleActivityId } from '../activities/samples.ts'
import { findGame } from '../games/catalogue.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import { samplePosts } from '../posts/samples.ts'

/** A record of any table. */
export type StoredRow = Readonly<Record<string, unknown>>

/** Samples once had short ids. They are only looked for in fields for ids, so that no text of a player changes. */
const SHORT_ID = /("\w*id":)"(post|activity)-(\d+)"/gi

const isEarlierSample = ({ commentId }: StoredRow) => String(commentId).startsWith('comment-post-post-')

/** Players once typed these. Of all that they may have typed, only these can be chosen today. */
const PRONOUNS = /^(he\/him|she\/her|they\/them|he\/they|she\/they)$/i

export const hasShortId = ({ postId }: StoredRow) => /^post-\d+$/.test(String(postId))

/** Tables whose records have changed their form. Each function takes records of every version, today's included. */
const forms: Readonly<Record<string, (rows: readonly StoredRow[]) => readonly StoredRow[]>> = {
  posts(rows) {
    const samples = new Map(
      rows.some(hasShortId) ? samplePosts(0, (number) => `post-${number}`).map((post) => [post.postId, post]) : [],
    )
    return rows.map((row) => {
      const { postId, createdAt, reposterIds } = row
      const sample = samples.get(String(postId))
      if (!sample && !reposterIds) return row
      const reposts = Array.isArray(reposterIds)
        ? Object.fromEntries(reposterIds.map((id) => [id, createdAt]))
        : row['reposts']
      return {
        ...row,
        reposterIds: undefined,
        // Other sample players react to the samples today, so only what players have added counts.
        reactions: without(row['reactions'], sample?.reactions),
        reposts: without(reposts, sample?.reposts),
      }
    })
  },
  // Posts have other sample comments today. Of the earlier ones, those stay that players have answered.
  comments(rows) {
    const answered = new Set(rows.filter((row) => !isEarlierSample(row)).map(({ parentCommentId }) => parentCommentId))
    return rows.filter((row) => !isEarlierSample(row) || answered.has(row['commentId']))
  },
  players: (rows) =>
    rows.map((row) => {
      const { pronouns, favoriteGame } = row
      const game = findGame(String(favoriteGame)) // once stored by its name
      const isTyped = typeof pronouns === 'string' && pronouns.includes('/')
      if (!game && !isTyped) return row
      return {
        ...row,
        ...(game && { favoriteGame: game.externalGameId }),
        ...(isTyped && { pronouns: PRONOUNS.test(pronouns) ? pronouns.toUpperCase().replace('/', '_') : undefined }),
      }
    }),
  // All activities were samples until players could create some.
  activities: (rows) => rows.filter(({ status }) => status !== undefined),
  // These said no more than who had applied.
  'creator-applications': (rows) => rows.filter(({ applicationId }) => applicationId !== undefined),
}

const without = (all: unknown, known: object = {}) =>
  Object.fromEntries(Object.entries(all ?? {}).filter(([key]) => !(key in known)))

/** Brings records of any version into today's form. Those that have it already are returned as they are. */
export function modernize(name: string, rows: readonly StoredRow[]): readonly StoredRow[] {
  return (forms[name]?.(rows) ?? rows).map((row) => {
    const text = JSON.stringify(row)
    const modern = text.replace(SHORT_ID, (_, field: string, kind: string, digits: string) => {
      const idOf = kind === 'post' ? samplePostId : sampleActivityId
      return `${field}"${idOf(Number(digits))}"`
    })
    return modern === text ? row : JSON.parse(modern)
  })
}
