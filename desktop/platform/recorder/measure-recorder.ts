import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Replay } from '../game-platform.ts'
import { openDesktop } from '../../runtime/windows/desktop.ts'
import { createLocalRecorder } from './local-recorder.ts'

const CLIP_SECONDS = 30
const FILL_MS = (CLIP_SECONDS + 5) * 1000
const SAVES = 3
/** The kernel counts processor time in hundredths of a second. */
const KERNEL_TICK_MS = 10

export interface RecorderMeasures {
  /** Processor time of recorder and host as a share of one core, while the buffer is armed. */
  armedCores: number
  /** From the request to the finished file, the median of several. */
  saveMs: number
  /** How much longer the clips are than asked for; the worst of several. */
  surplusMs: number
}

/** Records the screen as it is for half a minute, sound included; somebody should move on it. */
export async function measureRecorder({ ffmpegPath }: { ffmpegPath: string }): Promise<RecorderMeasures> {
  const folder = await mkdtemp(join(tmpdir(), 'kestova-bench-'))
  const desktop = await openDesktop()
  const recorder = createLocalRecorder({
    findTools: () => [ffmpegPath],
    desktop: desktop.windows,
    bufferFolder: join(folder, 'buffer'),
  })
  try {
    const { monitors } = await recorder.queryInformation()
    const builder = await recorder.createSettingsBuilder({ includeDefaultAudioSources: true })
    const settings = builder.addScreenSource({ monitorId: monitors[0]?.id ?? '' }).build()
    settings.videoSettings.maxHeight = 720
    await recorder.startReplays({ bufferSecond: CLIP_SECONDS + 10, rootFolder: folder }, settings)

    const usedBefore = await processorTime()
    await sleep(FILL_MS)
    const armedCores = ((await processorTime()) - usedBefore) / FILL_MS

    const saves: { ms: number; surplusMs: number }[] = []
    for (let index = 0; index < SAVES; index += 1) {
      const askedAt = performance.now()
      const pastDuration = CLIP_SECONDS * 1000
      const replay = await new Promise<Replay | undefined>((done, refused) => {
        recorder.captureReplay({ fileName: `clip-${index}`, pastDuration, timeout: 0 }, done).catch(refused)
      })
      if (!replay?.duration) throw new Error(`no clip was saved: ${String(replay?.error)}`)
      saves.push({ ms: performance.now() - askedAt, surplusMs: replay.duration - pastDuration })
    }
    const times = saves.map(({ ms }) => ms).toSorted((a, b) => a - b)
    return {
      armedCores,
      saveMs: times[Math.floor(SAVES / 2)] ?? 0,
      surplusMs: Math.max(...saves.map(({ surplusMs }) => surplusMs)),
    }
  } finally {
    await recorder.close()
    desktop.close()
    await rm(folder, { recursive: true, force: true })
  }
}

/** Of this process and the media tools that it has started, in milliseconds. */
async function processorTime() {
  const { user, system } = process.cpuUsage()
  let total = (user + system) / 1000
  for (const pid of (await readdir('/proc')).filter((name) => /^\d+$/.test(name))) {
    const stat = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')
    const [, parent, ...rest] = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
    if (Number(parent) === process.pid && stat.includes('(ffmpeg)'))
      total += (Number(rest[9]) + Number(rest[10])) * KERNEL_TICK_MS
  }
  return total
}
