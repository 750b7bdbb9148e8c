import { effectScope } from 'vue'
import { expect, test } from 'vitest'
import { useEditorPlayer } from './use-editor-player.ts'

function openPlayer() {
  const player = effectScope().run(() =>
    useEditorPlayer({ clipId: () => 'a', isSilent: () => false, loop: () => undefined, onMetadata() {} }),
  )
  if (!player) throw new Error('no player')
  return player
}

/** A video of ten seconds that seeks only when the test says so. */
function videoOf(player: ReturnType<typeof openPlayer>, videoWidth = 320) {
  const video = Object.defineProperties(document.createElement('video'), {
    duration: { value: 10 },
    videoWidth: { value: videoWidth },
    seeking: { value: false, writable: true },
    currentTime: { value: 0, writable: true },
  }) as HTMLVideoElement & { seeking: boolean }
  player.attach(video)
  player.listeners.loadedmetadata()
  return video
}

test('the playhead waits where it was put last, while the video still looks for an earlier place', () => {
  const player = openPlayer()
  const video = videoOf(player)
  player.seek(2)
  video.seeking = true
  player.seek(7)
  video.seeking = false
  player.listeners.timeupdate()
  expect(player.time).toBe(7)
  player.listeners.seeked()
  expect(video.currentTime).toBe(7)
})

test('a clip that has only sound in this browser cannot be played', () => {
  const [seen, heard] = [openPlayer(), openPlayer()]
  videoOf(seen)
  videoOf(heard, 0)
  expect([seen.failed, heard.failed]).toEqual([false, true])
})

test('the next clip plays as loud as the one before', () => {
  const player = openPlayer()
  videoOf(player)
  player.setVolume(0.3)
  player.listeners.volumechange()
  player.attach(null)
  expect(videoOf(player).volume).toBe(0.3)
})
