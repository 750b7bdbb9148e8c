/*
 * Checks what a chat program sees when somebody shares a link: the tags in the page's head and the
 * picture they point to. The tests run against one service, and `read` fetches a page and takes
 * the tags out of its text. Pages that must stay hidden are compared with the page for an unknown
 * id, so any difference between the two fails the test.
 */
import { request } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { runTestService } from '../test-service.ts'

const PROXY = 'https://kestova.test'
/**
 * The client folder must contain a built `index.html`, or no page can be sent.
 */
const service = runTestService({ clientFolder: join(import.meta.dirname, '../../../client'), siteOrigins: [PROXY] })
const { ask } = service

/** Reads a page as chats do, which run no scripts. `fetch` can't send another `host`. */
async function read(path: string, host = new URL(service.url).host) {
  // Resolves with the body whatever the status is, and doesn't follow redirects.
  const page = await new Promise<string>((resolve, reject) => {
    request(service.url + path, { headers: { host } }, (answer) => resolve(text(answer)))
      .on('error', reject)
      .end()
  })
  // A missing tag gives an empty string. Values are returned as they stand in the page, still
  // escaped.
  const tag = (name: string) => new RegExp(`="${name}"\\s+content="([^"]*)"`).exec(page)?.[1] ?? ''
  return { page, title: tag('og:title'), description: tag('og:description'), picture: tag('og:image') }
}

/** What the address of a clip's picture answers. */
const pictureAt = async (address: string) => {
  const answer = await fetch(address)
  return [answer.status, answer.headers.get('content-type')]
}

/**
 * Returns `revoke` instead of calling it, so that a test can look at the link both before and
 * after.
 */
async function shareClip() {
  const mirelle = await service.as('mirelle')
  const [clip] = await ask<{ cloudClipId: string; title: string }[]>('GET /api/cloud-clips?size=1', mirelle)
  const link = `/api/cloud-clips/${clip?.cloudClipId}/share-link`
  const { shareToken } = await ask<{ shareToken: string }>(`POST ${link}`, mirelle, {})
  return { path: `/clips/shared/${shareToken}`, title: clip?.title, revoke: () => ask(`DELETE ${link}`, mirelle) }
}

test.each([
  ['/posts/orrun-at-one-hit-me-too-1', 'Orrun at one hit. Me too.'],
  ['/profile/okto_9?tab=posts&post=orrun-at-one-hit-me-too-1', 'Orrun at one hit. Me too.'],
  ['/okto_9/', 'okto_9'],
  ['/playlists/playlist-9', 'What the office plays'],
  ['/playlists/playlist-9/', 'What the office plays'],
  ['/reviews/dustquorum-1', 'Dust Quorum, reviewed by Tamsin'],
  ['/activities/4B657374-6f76-4001-8000-000000000010', 'Viewers bring the flask I refuse to use'],
  ['/community/styles/74656d70-6c61-4000-8000-000000000100', 'Podium'],
  ['/resources/the-half-minute-that-you-almost-missed', 'The half minute that you almost missed'],
])('a link to %s shows its title and its picture', async (path, title) => {
  // Some addresses redirect to the page's own one. The redirect is followed by hand, because
  // `read` must get the final path; without a `location` it reads the path itself.
  const target = await fetch(service.url + path, { redirect: 'manual' })
  const shown = await read(target.headers.get('location') ?? path)
  expect([shown.title, await pictureAt(shown.picture)]).toEqual([title, [200, 'image/webp']])
})

test('a clip is shown for as long as its link is valid, and then nothing of it', async () => {
  const { path, title, revoke } = await shareClip()
  const shown = await read(path)
  expect([shown.title, await pictureAt(shown.picture)]).toEqual([title, [200, 'image/webp']])
  await revoke()
  // Not only the title but the whole page must match, so nothing tells a revoked link from one
  // that never existed.
  expect(await read(path)).toEqual(await read('/clips/shared/unknown'))
  expect(await pictureAt(shown.picture)).toEqual(await pictureAt(`${service.url}/link-pictures/clips/shared/unknown`))
})

test('what a player writes stays text, on one line, and is cut after a word', async () => {
  const mirelle = await service.as('mirelle')
  // `$&` would insert the matched text if the title were used as a plain replacement string. The
  // description has 60 * 6 = 360 letters after its line breaks, well over the limit of 200.
  const words = { title: '"><script>$&</script> 🎉', description: `One\n\ntwo ${'三つの言葉 '.repeat(60)}` }
  const { playlistId } = await ask<{ playlistId: string }>('POST /api/playlists', mirelle, words)
  const { page, title, description } = await read(`/playlists/${playlistId}`)
  // The page has script tags of its own, so only one followed by the title's `$` is looked for.
  expect(page).not.toContain('<script>$')
  expect(title).toBe('&quot;&gt;&lt;script&gt;$&amp;&lt;/script&gt; 🎉')
  expect(description).toMatch(/^One two 三つの言葉 .*言葉…$/)
  await ask(`PATCH /api/playlists/${playlistId}`, mirelle, { isPrivate: true })
  expect(await read(`/playlists/${playlistId}`)).toEqual(await read('/playlists/unknown'))
})

test('behind a proxy, pictures have its address and protocol', async () => {
  // The request still goes straight to the service; only the `host` header names the proxy.
  const { picture } = await read('/posts/orrun-at-one-hit-me-too-1', 'kestova.test')
  expect(picture).toBe(`${PROXY}/link-pictures/posts/orrun-at-one-hit-me-too-1`)
  // The feed has no preview, so this covers the picture that `index.html` names itself.
  expect((await read('/feed', 'kestova.test')).picture).toBe(`${PROXY}/SocialPreview-v3.png`)
})
