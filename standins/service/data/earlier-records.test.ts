/*
 * Checks that records left by other versions of the service end up in today's tables once, with
 * old sample ids replaced and players' changes kept. Each test writes table files and a version
 * marker into a temporary folder, puts older tables into `records-<number>` folders beside them,
 * and then calls `update`. That opens a real store over the folder and returns its rows, so
 * moving, converting, merging and saving are tested together.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import { createStore } from './store.ts'

type Row = Readonly<Record<string, unknown>>
type Records = Readonly<Record<string, readonly Row[]>>

const samples = {
  players: [{ userId: 'mirelle', displayName: 'mirelle', bio: 'A sample' }],
  posts: [{ postId: samplePostId(40), authorId: 'mirelle', reactions: { mirelle: 'SAD' }, reposts: {} }],
  accounts: [],
  comments: [],
  playlists: [{ playlistId: 'sample', ownerId: 'mirelle', likerIds: [] }],
}
/**
 * The order matters twice: tables are opened in it, and the row counts expected below are listed
 * in it.
 */
const idFields = {
  players: 'userId',
  accounts: 'accountId',
  posts: 'postId',
  comments: 'commentId',
  playlists: 'playlistId',
} as const

/** What players have left in version 2 of the service. */
const second = {
  players: [
    { userId: 'mirelle', displayName: 'mirelle', bio: 'Hello' },
    { userId: 'nova', displayName: 'Nova', pronouns: 'she/her' },
  ],
  posts: [
    { postId: 'post-40', authorId: 'mirelle', reactions: { nova: 'LIKE' }, reposts: {} },
    { postId: 'own', authorId: 'nova', title: 'post-40', reactions: {}, reposts: {} },
  ],
  comments: [
    { commentId: 'comment-post-post-40-1', target: { id: 'post-40' } },
    { commentId: 'comment-post-post-40-2', target: { id: 'post-40' } },
    { commentId: 'reply', authorId: 'nova', parentCommentId: 'comment-post-post-40-2', target: { id: 'post-40' } },
  ],
  playlists: [
    { playlistId: 'sample', ownerId: 'mirelle', likerIds: ['nova'] },
    { playlistId: 'first', ownerId: 'nova', likerIds: [] },
  ],
}

function write(folder: string, tables: Records, version?: string) {
  mkdirSync(folder, { recursive: true })
  for (const [name, rows] of Object.entries(tables)) writeFileSync(join(folder, `${name}.json`), JSON.stringify(rows))
  if (version) writeFileSync(join(folder, 'records-version'), version)
}

/** Starts today's version of the service's store, and returns what is in it. */
function update(folder: string) {
  // The store plans to take in earlier records with `setImmediate`, which can't run during this
  // synchronous function. `close` does that work at once instead, so the rows must be read after
  // it.
  const store = createStore({ folder, now: Date.now })
  const tables = Object.entries(idFields).map(([name, field]) => {
    const table = store.table<Row>(
      name,
      (row) => String(row[field]),
      () => samples[name as keyof typeof samples],
    )
    return [name, table] as const
  })
  store.close()
  return Object.fromEntries(tables.map(([name, table]) => [name, table.all()]))
}

/**
 * Holds the same sample post under two ids, `post-40` and today's, which makes the store join the
 * two. Three posts go in and two must come out.
 */
const mixed = { ...second, posts: [...second.posts, ...samples.posts] }

test.each<[string, Records, string, Records?]>([
  ['were moved out of the way', samples, '7', second],
  ['are still in their place', second, '2'],
  ['were mixed with new samples', mixed, '7'],
])('records of version 2 that %s are there once after an update', (_, inPlace, version, aside = {}) => {
  const folder = newTempFolder('records')
  write(folder, inPlace, version)
  // Without `aside` this only creates an empty folder. For version 2 in place, the store itself
  // moves the tables to a `records-2-from-…` folder and reads them from there.
  write(join(folder, 'records-2'), aside)
  const records = update(folder)
  const target = { id: samplePostId(40) }
  // The title `post-40` must survive, as short ids are only replaced in fields for ids. Of the two
  // earlier sample comments only the second stays, because nova's reply names it as its parent.
  expect(records).toEqual({
    accounts: [],
    players: expect.arrayContaining([
      expect.objectContaining({ userId: 'mirelle', bio: 'Hello' }),
      expect.objectContaining({ userId: 'nova', pronouns: 'SHE_HER' }),
    ]),
    posts: expect.arrayContaining([
      expect.objectContaining({ postId: 'own', title: 'post-40' }),
      expect.objectContaining({ postId: samplePostId(40), reactions: { mirelle: 'SAD', nova: 'LIKE' } }),
    ]),
    comments: [
      { commentId: 'comment-post-post-40-2', target },
      { commentId: 'reply', authorId: 'nova', parentCommentId: 'comment-post-post-40-2', target },
    ],
    playlists: expect.arrayContaining([
      { playlistId: 'first', ownerId: 'nova', likerIds: [] },
      { playlistId: 'sample', ownerId: 'mirelle', likerIds: ['nova'] },
    ]),
  })
  // `arrayContaining` accepts additional rows, so only these counts reveal a duplicate.
  expect(Object.values(records).map(({ length }) => length)).toEqual([2, 0, 2, 2, 2])

  // As if the service had crashed before it could note that it has them.
  write(join(folder, 'records-2'), second)
  // Every id is present by now, so the rows are merged into those there rather than put before
  // them. Even the order must stay the same.
  expect(update(folder)).toEqual(records)
})

/** What a player has made who signed up again as Nova. */
const madeBy = (userId: string, playlistId: string) => ({
  players: [{ userId, accountId: `email|${userId}`, displayName: 'Nova' }],
  accounts: [{ accountId: `email|${userId}` }],
  playlists: [{ playlistId, ownerId: userId }],
})

test('players who signed up again after each update get all their playlists, oldest first; what is damaged stays', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = newTempFolder('records')
  // Nova has another user id in each folder, and only the display name connects them. The ids in
  // the older folders are replaced by `nova-today`, also where they occur as owners.
  write(folder, madeBy('nova-today', 'third'), '7')
  write(join(folder, 'records-2'), second)
  // Folder 5 is taken in before folder 2, and each puts its missing rows in front: `third`, then
  // `second, third`, then `first, second, third`.
  write(join(folder, 'records-5'), madeBy('nova-then', 'second'))
  writeFileSync(join(folder, 'records-5', 'posts.json'), '[{"postId":')
  const { playlists, accounts } = update(folder)
  expect(playlists?.filter(({ ownerId }) => ownerId === 'nova-today').map(({ playlistId }) => playlistId)).toEqual([
    'first',
    'second',
    'third',
  ])
  // The account from folder 5 gets today's id too, and so merges with the one that is there.
  expect(accounts).toEqual([{ accountId: 'email|nova-today' }])
  // Only tables that could be read are moved on, and a folder is removed once it is empty. The
  // cut-off file therefore keeps `records-5` in place, while `records-2` goes.
  expect(existsSync(join(folder, 'records-5', 'posts.json'))).toBe(true)
  expect(existsSync(join(folder, 'records-2'))).toBe(false)
})
