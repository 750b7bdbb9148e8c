/*
 * Checks that a trimmed clip leaves the computer trimmed, and that a failed or interrupted post is
 * neither lost nor doubled. The tests slow down, refuse or cut off a route of the service while
 * the page shares or posts, then read the result back from the service. They share one program and
 * account, so the later two add a clip of their own and find it by its file name, and their posts
 * by the caption.
 */
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { makeClip } from '../desktop/media/test/clips.ts'
import { callAs, signInAs } from '../standins/service/sign-in-as.ts'
import type { CloudClip } from '../standins/service/clips/records.ts'
import { openClipsSignedIn, passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova({
    prepare: (home) =>
      layClips(home, { 'kestova-clip-1700000000000.mp4': { colors: ['red', 'blue', 'lime', 'yellow'] } }),
  })
  await passFirstVisits(kestova.page)
  await signIn(kestova)
  await openClipsSignedIn(kestova.page)
})
afterAll(() => kestova?.stop())

test('sharing a clip right after a trim shares the trimmed one, by link and to friends', async () => {
  const { page, serviceUrl } = kestova
  // Uploads the whole clip first, so that the cloud holds an outdated copy when the trim comes.
  // The folder has only this one clip so far, so taking the first is enough.
  const id = await page.evaluate(async () => {
    const [clip] = await electronAPI.media.getClips()
    await electronAPI.media.uploadClipToCloud(clip?.id ?? '')
    return clip?.id
  })
  await page.goto(`http://kestova.localhost/content?tab=clips&clip=${id}`)
  await page.getByRole('textbox', { name: 'Out', exact: true }).fill('1')
  await page.keyboard.press('Enter')
  // Until this request is answered, the cloud still has the whole clip.
  await kestova.control('disturb', { route: 'POST /api/cloud-clips/commit', delayMs: 4000 })
  await page.getByRole('button', { name: 'Trim clip', exact: true }).click()
  await page.getByRole('dialog', { name: 'Trim this clip?' }).getByRole('button', { name: 'Trim clip' }).click()
  await page.getByText('Clip trimmed').waitFor()
  await page.goto('http://kestova.localhost/content?tab=clips') // here, only the host knows of the trim

  const card = page.getByTestId('media-card').filter({ hasText: 'Untitled' })
  // The menu closes when the list of clips is updated, so it may have to be opened again.
  await vi.waitFor(async () => {
    await card.click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Share with a friend' }).click({ timeout: 2000 })
  })
  const sheet = page.getByRole('dialog', { name: 'Share clip' })
  const link = sheet.getByRole('textbox', { name: 'Share link' })
  await expect.poll(() => link.inputValue()).toContain('/clips/shared/')
  const address = await link.inputValue()
  await sheet.getByRole('checkbox', { name: 'halvard' }).click()
  await sheet.getByRole('button', { name: /^Share/ }).click()
  await page.getByText('Sent to 1.').waitFor()

  const friend = await signInAs(serviceUrl, 'email|player-halvard')
  const received = (await (await callAs(serviceUrl, 'GET /api/cloud-clips', friend)).json()) as CloudClip[]
  // The friend's copy is told apart by its origin. Its length must be within 0.05 seconds of the
  // one second that the trim leaves.
  expect(received.find(({ origin }) => origin === 'SHARE_CONNECT')?.durationSec).toBeCloseTo(1, 1)

  const elsewhere = await page.context().browser()?.newContext() // signed out, without the desktop's bridge
  const visitor = await elsewhere?.newPage()
  if (!visitor) throw new Error('no second browser')
  await visitor.goto(address)
  const film = visitor.locator('video')
  // The length is read from the film that the link delivers, not from a record about it. Rounding
  // allows for a cut that is not exactly one second long.
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => Math.round(video.duration))).toBe(1)
  // One more letter makes an address that was not given out.
  await visitor.goto(`${address}x`)
  await visitor.getByRole('status').filter({ hasText: 'isn’t live any more' }).waitFor()
})

test('a trimmed clip is posted trimmed or not at all, and the post’s text is kept after a reload', async () => {
  const { page, serviceUrl } = kestova
  makeClip(join(kestova.clipsFolder, 'kestova-clip-1700000001000.mp4'), { colors: ['red', 'blue', 'lime'] })
  const id = await page.evaluate(async () => {
    // The file was added while the program runs, so the library must look through its folder again
    // before the clip can be found.
    await electronAPI.media.scan()
    const clip = (await electronAPI.media.getClips()).find(({ filePath }) => filePath.includes('1700000001000'))
    await electronAPI.media.setClipTitle(clip?.id ?? '', 'Cut short')
    await electronAPI.media.uploadClipToCloud(clip?.id ?? '')
    return clip?.id ?? ''
  })
  // The refusal holds for up to 100 requests, so repeated tries fail too, and the cloud keeps the
  // uncut clip until `calm`.
  await kestova.control('disturb', { route: 'POST /api/cloud-clips/commit', status: 500, times: 100 })
  await page.evaluate((clipId) => electronAPI.media.trimClip(clipId, 0, 1), id)

  await page.goto('http://kestova.localhost/feed')
  await page.getByTestId('app-floating-post').click()
  await page.getByRole('dialog').getByRole('button', { name: /clip/i }).first().click()
  await page.getByTestId('post-flow-tile').filter({ hasText: 'Cut short' }).click()
  await page.getByTestId('post-flow-caption').fill('All that you need to see')
  await page.getByTestId('post-flow-submit').click()
  await page.getByText('Couldn’t post').waitFor()
  // The reload discards what the page holds in memory, so the caption can only come back from
  // where it was stored.
  await page.reload()
  await page.getByText('All that you need to see').waitFor()

  await kestova.control('calm', {})
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Posted to your feed').waitFor()
  const posts = await callAs(serviceUrl, 'GET /api/posts/by-user/player-mirelle')
  const { content } = (await posts.json()) as { content: { caption?: string; media: { durationSec?: number }[] }[] }
  // If the failed try had made a post as well, it would turn up in `others`, so comparing that
  // with an empty list rules out a second one.
  const [post, ...others] = content.filter(({ caption }) => caption === 'All that you need to see')
  expect([post?.media[0]?.durationSec, others]).toEqual([expect.closeTo(1, 1), []])
})

test('a post that a crash cuts off waits with its words, and the next try makes no second one', async () => {
  const words = 'Cut off on the way'
  makeClip(join(kestova.clipsFolder, 'kestova-clip-1700000002000.mp4'), { colors: ['blue', 'red', 'lime'] })
  const id = await kestova.page.evaluate(async () => {
    await electronAPI.media.scan()
    return (await electronAPI.media.getClips()).find(({ filePath }) => filePath.includes('1700000002000'))?.id
  })
  await kestova.page.goto(`http://kestova.localhost/content?tab=clips&upload=${id}`)
  // These read `kestova.page` at each call, so they go on working if the restart brings a new
  // page.
  const post = () => kestova.page.getByRole('dialog', { name: 'Post to Kestova' })
  const send = () => post().getByRole('button', { name: 'Post to Kestova' }).click()
  // Counts on the service itself, since the page cannot know of a post whose answer was lost.
  const ownPosts = async () => {
    const posts = await callAs(kestova.serviceUrl, 'GET /api/posts/by-user/player-mirelle')
    const { content } = (await posts.json()) as { content: { caption?: string }[] }
    return content.filter(({ caption }) => caption === words).length
  }
  await post().getByLabel('Caption', { exact: true }).fill(words)
  await post().getByText('Ready to post').waitFor()
  // The service makes the post, but no answer arrives.
  await kestova.control('disturb', { route: 'POST /api/posts/clip/staged/:uploadId/publish', cutOff: true, times: 2 })
  await send()
  // The crash must come after the service has made the post. If the program were killed earlier,
  // there would be nothing to double.
  await expect.poll(ownPosts).toBe(1)
  await kestova.restart({ kill: true })

  await kestova.page.goto('http://kestova.localhost/feed')
  const notice = kestova.page.getByRole('status').filter({ hasText: words })
  await notice.getByRole('link', { name: 'Open library' }).click()
  await expect.poll(() => post().getByLabel('Caption', { exact: true }).inputValue()).toBe(words)
  await send()
  await kestova.page.getByText('Clip posted to Kestova').waitFor()
  // The second try has succeeded by now, so a count of 1 means it ended in the post that was
  // already there.
  expect(await ownPosts()).toBe(1)
})
