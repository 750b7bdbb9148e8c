/*
 * Tests the editor's player with a fake video whose events are sent by hand, so that each test
 * decides when a seek or a load ends. A test opens a player, attaches a video with videoOf, and
 * calls load again whenever the player has moved to another file. A kept position is stored
 * outside the player, and all players here share one clip id, so the next video that loads its
 * metadata takes it over.
 */
import { effectScope, shallowRef } from 'vue'
import { expect, test } from 'vitest'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { playedFiles, type PlayedFile } from './played-files.ts'
import { useEditorPlayer } from './use-editor-player.ts'

const ONE_FILE = [{ src: 'a.mp4', fromSec: 0, untilSec: Infinity }]

function openPlayer(files: () => readonly PlayedFile[] = () => ONE_FILE) {
  const player = effectScope().run(() =>
    useEditorPlayer({
      clipId: () => 'a',
      files,
      isSilent: () => false,
      loop: () => undefined,
      onMetadata() {},
    }),
  )
  if (!player) throw new Error('no player')
  return player
}

const tell = (video: HTMLVideoElement, name: string) => video.dispatchEvent(new Event(name))

/** Acts as the page does when another file should play. */
function load(player: ReturnType<typeof openPlayer>, video: HTMLVideoElement) {
  // The player compares this attribute with its own src to tell whether the element has opened the
  // current file. Until they match, a seek only keeps the position.
  video.setAttribute('src', player.src ?? '')
  tell(video, 'loadedmetadata')
}

/** A fake video of ten seconds. A seek only ends when the test says so. */
function videoOf(player: ReturnType<typeof openPlayer>, videoWidth = 320) {
  // Own properties cover the element's read-only ones. A readyState above 0 counts as opened, and
  // currentTime simply stores what the player writes.
  const video = Object.defineProperties(document.createElement('video'), {
    duration: { value: 10 },
    videoWidth: { value: videoWidth },
    readyState: { value: 4 },
    seeking: { value: false, writable: true },
    currentTime: { value: 0, writable: true },
  }) as HTMLVideoElement & { seeking: boolean }
  player.attach(video)
  for (const [name, listener] of Object.entries(player.listeners)) video.addEventListener(name, listener)
  load(player, video)
  return video
}

test('the playhead stays at the last requested position while the video is still seeking an earlier one', () => {
  const player = openPlayer()
  const video = videoOf(player)
  player.seek(2)
  video.seeking = true
  // The video is still busy with 2, so 7 is only remembered and currentTime stays at 2.
  player.seek(7)
  video.seeking = false
  // The seek to 2 is over, but 7 is still waiting. If this event were used, the playhead would
  // jump back to 2.
  tell(video, 'timeupdate')
  expect(player.time).toBe(7)
  tell(video, 'seeked')
  expect(video.currentTime).toBe(7)
})

test('a clip of which the browser can only play the sound counts as failed', () => {
  const [seen, heard] = [openPlayer(), openPlayer()]
  videoOf(seen)
  videoOf(heard, 0)
  expect([seen.failed, heard.failed]).toEqual([false, true])
})

test('late events of the previous clip are ignored', () => {
  const player = openPlayer()
  const before = videoOf(player)
  player.reset()
  // The old element is no longer the attached one, so its events are dropped by their target.
  player.attach(document.createElement('video'))
  tell(before, 'loadedmetadata')
  tell(before, 'error')
  expect(player.failed).toBe(false)
})

test('the next clip has the same volume', () => {
  const player = openPlayer()
  const video = videoOf(player)
  player.setVolume(0.3)
  // setVolume changes only the element; the player learns the new value from this event and hands
  // it to the next element.
  tell(video, 'volumechange')
  player.attach(null)
  expect(videoOf(player).volume).toBe(0.3)
})

test('a recording that could not be played yet can be played once it is ready', () => {
  const files = shallowRef([{ src: 'stream.mkv', fromSec: 0, untilSec: Infinity }])
  const player = openPlayer(() => files.value)
  tell(videoOf(player), 'error')
  player.attach(null)
  expect(player.failed).toBe(true)
  // The new src clears the failure synchronously, so the next line doesn't have to wait.
  files.value = [{ src: 'stream.mp4', fromSec: 0, untilSec: Infinity }]
  expect(player.failed).toBe(false)
  videoOf(player)
  expect(player.isReady).toBe(true)
})

const THREE_FILES = [0, 10, 20].map((fromSec) => ({ src: `${fromSec}.mp4`, fromSec, untilSec: fromSec + 10 }))

test('if one file of a recording is missing, the others can still be played', () => {
  const player = openPlayer(() => THREE_FILES)
  const video = videoOf(player)
  player.seek(14)
  tell(video, 'error')
  player.attach(null) // the page replaces the video by an error message
  // 17 is in the same file as 14, which has failed. 24 is in the third file, whose src clears the
  // failure.
  player.seek(17)
  expect(player.failed).toBe(true)
  player.seek(24)
  expect(player.failed).toBe(false)
  // The kept position 24 is restored on loading, as 24 - 20 = 4 within the third file.
  expect(videoOf(player).currentTime).toBe(4)
})

test('a recording in several files is played as one', () => {
  const player = openPlayer(() => THREE_FILES)
  const video = videoOf(player)
  // The end of the last file counts, not the ten seconds the video reports.
  expect(player.duration).toBe(30)

  player.seek(14)
  player.seek(24)
  tell(video, 'timeupdate') // an event of the previous file
  expect([player.src, player.time]).toEqual(['20.mp4', 24])
  load(player, video)
  expect(video.currentTime).toBe(4)

  player.seek(9)
  load(player, video)
  // The first file ends, so the player moves on to the start of the second and stays unpaused,
  // which lets playback continue after loading.
  tell(video, 'ended')
  expect([player.src, player.time, player.paused]).toEqual(['10.mp4', 10, false])
})

test('the only remaining file of a stream starts at its own time', () => {
  const files = [{ mediaUrl: 'b.mp4', fromSec: 600, untilSec: 610 }]
  const player = openPlayer(() => playedFiles({ mediaUrl: 'b.mp4', vod: { files } } as unknown as LibraryClip))
  const video = videoOf(player)
  player.seek(605)
  // The length is the file's end on the recording's clock, and 605 - 600 = 5 is the place within
  // the file.
  expect([player.duration, video.currentTime]).toEqual([610, 5])
})
