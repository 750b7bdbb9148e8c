/*
 * Follows built-in sounds through the HTTP routes, with one admin who changes them and one player
 * who looks at the library. The single test works in steps that build on each other: retire a
 * sound, bring it back, reorder, then send an outdated order.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

let [kestrel, mirelle] = [{} as Session, {} as Session]

const service = runTestService()

beforeAll(async () => {
  kestrel = await service.as('kestrel')
  mirelle = await service.as('mirelle')
})

interface Sound {
  id: string
  slug: string
}
const ask = async <Answer>(route: string, session: Session, body?: unknown) =>
  (await (await service.call(route, session, body)).json()) as Answer

/**
 * The slugs come grouped by category, and by place within each category.
 */
async function library() {
  const { categories } = await ask<{ categories: { sounds: Sound[] }[] }>('GET /api/kestova-sounds', mirelle)
  return categories.flatMap(({ sounds }) => sounds.map(({ slug }) => slug))
}

test('a retired sound leaves the library, but templates that use it still play it', async () => {
  const sounds = await ask<[Sound, Sound, ...Sound[]]>('GET /api/management/kestova-sounds', kestrel)
  const [first, second, ...others] = sounds
  await ask(`PATCH /api/management/kestova-sounds/${first.id}`, kestrel, { active: false })
  expect(await library()).not.toContain(first.slug)
  const refs = [{ kestovaSound: first.slug }]
  expect(await ask('POST /api/style-sounds/resolve', mirelle, { refs })).toMatchObject([{ source: 'kestova' }])

  // The sound must be active again, or the library would not show it in its new position.
  await ask(`PATCH /api/management/kestova-sounds/${first.id}`, kestrel, { active: true })
  // Reordering demands the ids of all sounds, retired ones included, so the untouched ones are
  // sent too.
  const ids = [second, first, ...others].map(({ id }) => id)
  await ask('PATCH /api/management/kestova-sounds/order', kestrel, { ids })
  expect((await library()).slice(0, 2)).toEqual([second.slug, first.slug])
  // The list lacks a sound, as if somebody else had added one meanwhile.
  const stale = await service.call('PATCH /api/management/kestova-sounds/order', kestrel, { ids: ids.slice(1) })
  expect(stale.status).toBe(409)
})
