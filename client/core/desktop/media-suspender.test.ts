/*
 * Checks the media suspender with three video elements whose playback is simulated: one paused
 * beforehand, one playing and one removed during the absence.
 */
import { expect, test } from 'vitest'
import { createMediaSuspender } from './media-suspender.ts'

test('only what the absence paused plays on', () => {
  const videos = ['paused by the user', 'playing', 'taken away'].map((name) => {
    const video = document.createElement('video')
    let isPaused = name.startsWith('paused')
    // The element's own `paused` is read-only, so a getter on the instance follows the simulated
    // state.
    Object.defineProperty(video, 'paused', { get: () => isPaused })
    video.pause = () => void (isPaused = true)
    video.play = async () => void (isPaused = false)
    document.body.append(video)
    return video
  })
  const media = createMediaSuspender()
  media.suspend()
  // The second call finds nothing playing and must not lose what the first one noted.
  media.suspend()
  videos[2]?.remove()
  media.resume()
  expect(videos.map((video) => video.paused)).toEqual([true, false, true])
})
