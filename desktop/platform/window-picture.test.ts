/*
 * Runs the grabber with a real ffmpeg on generated sources, to check how it falls back and what it
 * remembers.
 */
import { expect, test } from 'vitest'
import { ffmpegPath } from '../media/test/clips.ts'
import type { DesktopWindow, DesktopWindows, PictureWay } from '../runtime/windows/desktop.ts'
import { grabWindow } from './window-picture.ts'

const window: DesktopWindow = {
  id: 1,
  pid: 1,
  title: 'Game',
  fullscreen: false,
  minimized: false,
  left: 0,
  top: 0,
  width: 8,
  height: 8,
}

test('a way that shows nothing makes room for the next best, and is not tried again', async () => {
  const tried: string[] = []
  const way = (name: string, source: string): PictureWay => ({
    name,
    asksWindow: false,
    pictureOf: async (picture) => picture,
    inputOf() {
      tried.push(name)
      return ['-f', 'lavfi', '-i', source]
    },
  })
  const desktop: Partial<DesktopWindows> = {
    keepPicture: async () => undefined,
    pictureWays: [
      way('unknown', 'no-such-source'),
      way('empty', 'color=red:d=1,select=0'),
      way('screen', 'color=lime'),
    ],
  }
  // Shrinks the picture to one pixel of three raw bytes, red, green and blue, so index 1 below is
  // the green of `lime`.
  const onePixel = ['-vf', 'scale=1:1,format=rgb24', '-f', 'rawvideo', '-']
  const grab = () => grabWindow(desktop as DesktopWindows, [ffmpegPath], window, onePixel)
  expect((await grab())[1]).toBeGreaterThan(240)
  await grab()
  // The first grab goes through all three ways. Its success marks the two failed ones as blind, so
  // the second grab starts at `screen`.
  expect(tried).toEqual(['unknown', 'empty', 'screen', 'screen'])
})
