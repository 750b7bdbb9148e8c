import { expect, test, vi } from 'vitest'
import type { AppWindow, PageServer, WindowOptions } from '../runtime.ts'
import { createNotices, type ShownNotice } from './notices.ts'
import { createQuestions } from './questions.ts'

const screen = { x: 0, y: 0, width: 1280, height: 720 }
const display = { id: 'main', name: 'main', bounds: screen, workArea: screen, primary: true, scaleFactor: 1 }

test('a notice takes the place of one that says the same, and covers no other', async () => {
  vi.useFakeTimers()
  const open: WindowOptions[] = []
  const windows = {
    open(options: WindowOptions) {
      open.push(options)
      return {
        on: () => () => {},
        close: async () => void open.splice(open.indexOf(options), 1),
      } as unknown as AppWindow
    },
  }
  const shown: ShownNotice[] = []
  const notices = createNotices({
    questions: createQuestions({ serve: () => {} } as unknown as PageServer, windows),
    displays: async () => [display],
    iconPath: '',
    ownOnly: true,
    onShown: (notice) => shown.push(notice),
  })
  const opened: number[] = []
  const saved = (clip: number) =>
    notices.show({ title: 'Kestova', body: 'Clip saved', onClick: () => opened.push(clip) })
  const placesAfter = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return open.map(({ y }) => y)
  }

  notices.show({ title: 'Kestova', body: 'Screenshot saved' })
  saved(1)
  expect(await placesAfter(4)).toEqual([632, 544])
  saved(2)
  expect(await placesAfter(4)).toEqual([544])
  notices.show({ title: 'Kestova', body: 'The disk is full' })
  expect(await placesAfter(1)).toEqual([544, 632])
  shown.find(({ body }) => body === 'Clip saved')?.click()
  expect(await placesAfter(0)).toEqual([632])
  expect(opened).toEqual([2])
  vi.useRealTimers()
})
