/*
 * Checks how a store combines samples, players' changes and set-aside tables when the service
 * starts again on the same folder. Each call of `run` is one such start, and what it returns are
 * the titles in table order.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { createStore } from './store.ts'

interface Post {
  id: string
  title?: string
  rating?: string
}

const titled = (id: string, title = id) => ({ id, title })

/** Starts the service's store with these samples, uses it, and closes it again. */
function run(folder: string, samples: readonly string[], use: (posts: ReturnType<typeof open>) => void = () => {}) {
  const store = createStore({ folder, now: Date.now })
  const posts = open()
  use(posts)
  store.close()
  return posts.all().map(({ title }) => title)

  function open() {
    return store.table<Post>(
      'posts',
      ({ id }) => id,
      () => samples.map((id) => titled(id)),
      { title: 'Untitled' },
    )
  }
}

test('a new version of the service adds its new samples to the records of its players', () => {
  const folder = newTempFolder('store')
  run(folder, ['a', 'b', 'c'], (posts) => {
    posts.remove(({ id }) => id === 'a')
    posts.put(titled('b', 'B of a player'))
    // Has no title, so the next start fills in the usual one, `Untitled`.
    posts.put({ id: 'own' })
  })
  // `a` stays away because the folder remembers which samples it was given; only `d` is new to it.
  expect(run(folder, ['a', 'b', 'c', 'd'])).toEqual(['B of a player', 'c', 'Untitled', 'd'])
})

test('records that an earlier version has set aside come back beside those made since', () => {
  const folder = newTempFolder('store')
  run(folder, ['a', 'b'], (posts) => {
    posts.remove(({ id }) => id === 'a')
    posts.put(titled('own'))
  })
  const aside = join(folder, 'records-7')
  mkdirSync(aside)
  renameSync(join(folder, 'posts.json'), join(aside, 'posts.json'))
  writeFileSync(join(folder, 'posts.json'), JSON.stringify([titled('a'), titled('b'), titled('later')]))
  writeFileSync(join(folder, 'records-version'), '3')
  // The table in `records-7` returns first, then the rows of version 3 are added: `later` goes in
  // front, `b` is merged, and `a` counts as removed.
  expect(run(folder, ['a', 'b'])).toEqual(['later', 'b', 'own'])
  expect(run(folder, ['a', 'b'])).toEqual(['later', 'b', 'own'])
})
