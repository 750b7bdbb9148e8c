/*
 * Starts a service once to get valid data files, rewrites them to look like those of an earlier
 * version, and starts it again on the same folder. An oversized post picture, an oversized icon
 * and a phone photo cover the three loops of checkEarlierMedia.
 */
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { pngSquareSize } from '../../../shared/png-square-size.ts'
import type { CloudClip } from '../clips/records.ts'
import type { GameIcon } from '../game-icons/records.ts'
import type { Post } from '../posts/records.ts'
import { startService } from '../service.ts'
import { callAs, signInAs } from '../sign-in-as.ts'
import { createMediaTool } from './media-tool.ts'

function draw(file: string, size: string) {
  const picture = ['-f', 'lavfi', '-i', `color=s=${size}:d=0.1`, '-frames:v', '1', '-pix_fmt', 'monob', file]
  // One bit for each pixel keeps the huge picture small on disk. Its 12000 × 9000 are 108 million
  // pixels, well below the 2^30 passed here.
  return createMediaTool().run(picture, { pixels: 2 ** 30 })
}

test('what an earlier version has stored unchecked is checked at the next start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'kestova-earlier-'))
  // Vitest runs these callbacks in reverse order, so the service below is closed before its folder
  // is deleted.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const start = () => startService({ port: 0, dataFolder: folder, films: false })
  const table = (name: string) => join(folder, `${name}.json`)
  const read = <Row>(name: string): Row[] => JSON.parse(readFileSync(table(name), 'utf8'))

  // Has to be closed before the tables are edited, so that the next start reads the edits.
  await (await start()).close()
  const [samplePost] = read<Post>('posts')
  const [sampleIcon] = read<GameIcon>('game-icons')
  const post = { ...samplePost!, postId: 'huge', media: [{ mediaType: 'IMAGE', file: 'huge.png' }] }
  const photo = {
    ...read<CloudClip>('cloud-clips')[0]!,
    cloudClipId: 'photo',
    ownerId: 'player-kestrel',
    file: 'photo.heic',
  }
  const icon = { ...sampleIcon!, gameProcessIconId: 'large', displayName: 'Rime & Reason', file: 'large.png' }
  writeFileSync(table('posts'), JSON.stringify([samplePost, post]))
  writeFileSync(table('cloud-clips'), JSON.stringify([photo]))
  copyFileSync(join(import.meta.dirname, 'test', 'phone-photo.heic'), join(folder, 'files', photo.file))
  // This is the sole icon in the table, which is why the first item of the answer must be it.
  writeFileSync(table('game-icons'), JSON.stringify([icon]))
  await draw(join(folder, 'files', 'huge.png'), '12000x9000')
  await draw(join(folder, 'files', 'large.png'), '600x600')

  const service = await start()
  onTestFinished(service.close)
  // The check runs in the background after the start, so the post may still be visible at first.
  // Its picture is too large to copy, and the post is then hidden.
  await expect.poll(async () => (await callAs(service.url, 'GET /api/posts/huge')).status).toBe(404)
  const kestrel = await signInAs(service.url, 'email|player-kestrel')
  const icons = await (await callAs(service.url, 'GET /api/management/game-icons', kestrel)).json()
  // Needs no polling, because icons are redrawn before any post is checked, and the post is hidden
  // by now.
  const shown = await fetch((icons as { items: { iconUrl: string }[] }).items[0]!.iconUrl)
  expect(pngSquareSize(Buffer.from(await shown.arrayBuffer()))).toBe(256)
  const shownPhoto = async () => (await callAs(service.url, 'GET /api/cloud-clips/photo', kestrel)).text()
  // Photos come last and have to be converted, hence the longer wait. The .jpg is the copy made
  // from the .heic file.
  await expect.poll(shownPhoto, { timeout: 30_000 }).toContain('.jpg')
})
