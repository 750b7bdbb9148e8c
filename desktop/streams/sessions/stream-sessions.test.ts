import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { createRecordingFile } from '../test/recording-file.ts'
import { createRecordingImport } from '../vods/recording-import.ts'
import { createVodIndex } from '../vods/vod-index.ts'
import { createStreamSessions } from './stream-sessions.ts'

test('the moments of a stream stand where they happened in its recording', async () => {
  const userData = newTempFolder('sessions')
  const startedMs = Date.now() - 20_000
  const index = createVodIndex({ userData })
  const sessions = createStreamSessions({ userData, killCounts: () => undefined })
  const importer = createRecordingImport({
    index,
    settings: () => ({
      keepLocalVods: 'forever',
      convertMkvOnImport: true,
      importFromTwitch: false,
      socialMoments: false,
    }),
    ffmpegPath,
    userData,
    accountKey: () => undefined,
    storyOf: sessions.storyOf,
    isLive: () => false,
    upload: sessions.uploadVodMoments,
    notify() {},
  })
  const { journal } = sessions
  journal.start('one', startedMs)
  journal.recordGame({ atMs: startedMs - 1000, gameName: 'Halo' })
  const region = { x: 0.7, y: 0.7, w: 0.2, h: 0.2 }
  journal.recordFacecam({ atMs: startedMs + 5000, region })
  for (const sec of [10, 14, 18, 300])
    journal.record({ atMs: startedMs + sec * 1000, category: 'kill', source: 'gep-event', owGameId: 'any' })
  journal.stop(startedMs + 20_000)

  const recording = createRecordingFile(join(userData, 'stream.mkv'))
  recording.growTo(20_000)
  await recording.close()
  await importer.recordingFinished({
    sessionClientId: 'one',
    streamStartedMs: startedMs,
    streamEndedMs: startedMs + 20_000,
    files: [{ path: recording.path, t0Ms: startedMs, endedMs: startedMs + 20_000 }],
    startedByKestova: true,
    interrupted: false,
  })

  const vod = index.get('vod-one')
  expect(vod).toMatchObject({
    state: 'ready',
    segments: [{ path: join(userData, 'stream.mp4') }],
    gameNames: ['Halo'],
    games: [{ offsetMs: 0, name: 'Halo' }],
    facecam: [{ offsetMs: 5000, region }],
  })
  expect(vod?.moments.map(({ category, offsetMs }) => [category, offsetMs])).toEqual([
    ['kill', 10_000],
    ['kill', 14_000],
    ['kill', 18_000],
    ['multikill', 18_000],
  ])
  expect(new Set(vod?.moments.map(({ externalId }) => externalId)).size).toBe(4)
  expect(existsSync(recording.path)).toBe(false)
})
