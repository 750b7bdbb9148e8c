/*
 * Builds the sample reports that fill the table of clip failures. Each short entry in `samples`
 * becomes one report, and eventOf fills in whatever the entry leaves out, so an entry names just
 * what is special about it. All times are counted back from the given `now`, which keeps the
 * samples equally old whenever they are made. Nothing but types comes from clip-failures.ts, which
 * imports this code in turn, so there is no cycle at runtime.
 */
import { idOf } from '../people/samples.ts'
import type { ClipFailure, ClipFailureReport } from './clip-failures.ts'

const MINUTE_MS = 60_000
const GIB = 1024 ** 3

/**
 * What is left out gets a default: the status in sampleClipFailures, the version, platform, free
 * space and microphone in eventOf. A missing note or game stays undefined.
 */
interface Sample {
  player: string
  hoursAgo: number
  status?: ClipFailureReport['status']
  note?: string
  game?: string
  version?: string
  platform?: 'win32' | 'linux'
  freeGib?: number
  microphone?: boolean
  /**
   * In the order in which they happened, oldest first. A line of the log may begin with its level,
   * as in `warn [recorder] …`; without one it counts as `log`.
   */
  failures: readonly { reason: string; detail?: string; log?: readonly string[]; armed?: boolean }[]
}

/**
 * Has no level in front, so eventOf gives it the level `log`.
 */
const armed = '[recorder] recording a picture of 1280x720 by the window of the game'

const samples: readonly Sample[] = [
  {
    player: 'Brandt',
    hoursAgo: 3,
    game: 'Driftline 88',
    note: 'Pressed F7 after the photo finish, twice.\nThe banner said it could not save. Nothing in the folder either.',
    microphone: true,
    failures: [
      {
        reason: 'no-file',
        detail: 'The recorder said that the clip was saved, but there is no file',
        log: [armed, 'warn [recorder] the replay buffer stays in memory for now EBUSY: resource busy or locked'],
      },
      { reason: 'no-file', log: [armed] },
      { reason: 'capture-timeout', detail: 'No clip within 20 s', log: [armed, 'error [recorder] clip flow failed'] },
    ],
  },
  {
    player: 'Tamsin',
    hoursAgo: 9,
    game: 'Dust Quorum',
    note: 'my disk is full isn’t it',
    freeGib: 0.4,
    failures: [{ reason: 'disk-floor', detail: 'The clips folder has less than 1 GB left', log: [armed] }],
  },
  {
    player: 'Yukimi_雪見',
    hoursAgo: 26,
    game: 'Driftline 88',
    failures: [
      {
        reason: 'recorder-error',
        detail: 'h264_nvenc: No capable devices found',
        log: ['warn [recorder] the NVENC encoder records nothing here: No capable devices found'],
        armed: false,
      },
    ],
  },
  {
    player: 'halvard',
    hoursAgo: 51,
    status: 'INVESTIGATING',
    game: 'Longnight',
    platform: 'linux',
    note: 'Only since the last update. Night 211 is lost forever.',
    failures: [
      { reason: 'buffer-disarmed', log: ['log [recorder] the clock has leapt, as after sleep — recording anew'] },
      { reason: 'buffer-disarmed', armed: false },
    ],
  },
  {
    player: 'IlseVanDoorn',
    hoursAgo: 75,
    status: 'INVESTIGATING',
    game: 'Orbital Debt',
    version: '1.3.2',
    failures: [{ reason: 'capture-timeout', detail: 'No clip within 20 s', log: [armed] }],
  },
  {
    player: 'mirelle',
    hoursAgo: 190,
    status: 'RESOLVED',
    game: 'Saltmere',
    version: '1.3.2',
    note: 'It works again after a restart!',
    failures: [{ reason: 'recorder-unavailable', armed: false }],
  },
]

export const sampleClipFailures = (now: number): ClipFailureReport[] =>
  samples.map((sample, index) => {
    const createdAt = now - sample.hoursAgo * 60 * MINUTE_MS
    // The id follows from the place in `samples`, so a new entry anywhere but at the end shifts
    // the ids of those after it.
    const reportId = `clip-failure-${index + 1}`
    return {
      reportId,
      userId: idOf(sample.player),
      createdAt: new Date(createdAt).toISOString(),
      status: sample.status ?? 'NEW',
      note: sample.note,
      events: sample.failures.map((failure, place) => {
        // Failures lie seven minutes apart and before the report itself: of three, the first is 21
        // minutes older than the report, the second 14 and the last 7.
        const at = createdAt - (sample.failures.length - place) * 7 * MINUTE_MS
        return eventOf(`${reportId}-${place + 1}`, sample, failure, at)
      }),
    }
  })

function eventOf(id: string, sample: Sample, failure: Sample['failures'][number], at: number): ClipFailure {
  const { game, version = '1.4.0', platform = 'win32', freeGib = 212.6, microphone = false } = sample
  // `armed` gets another name here, because the constant above already uses it for a line of the
  // log. The buffer counts as armed unless the failure says otherwise.
  const { reason, detail, log = [], armed: bufferArmed = true } = failure
  return {
    id,
    reason,
    detail,
    runtime: 'desktop',
    clipLengthSeconds: 30,
    captureHeight: 720,
    clippingEnabled: true,
    recordMicrophone: microphone,
    facecamEnabled: false,
    bufferArmed,
    game,
    clipsFolder: platform === 'win32' ? String.raw`C:\Users\<user>\Videos\Kestova` : '/home/<user>/Videos/Kestova',
    clipsFolderFreeBytes: Math.round(freeGib * GIB),
    appVersion: version,
    platform,
    osRelease: platform === 'win32' ? '10.0.26100' : '6.8.0-51-generic',
    arch: 'x64',
    occurredAt: new Date(at).toISOString(),
    logTail: log.map((line, index) => {
      // A line without a level doesn't match, so exec gives null, the empty array takes its place
      // and both defaults apply: level `log` and the whole line as the message.
      const [, level = 'log', message = line] = /^(log|warn|error) (.+)$/.exec(line) ?? []
      // Lines are 900 ms apart and end before the failure: with two lines, the first is 1.8 s and
      // the second 0.9 s earlier.
      return { at: new Date(at - (log.length - index) * 900).toISOString(), level, message }
    }),
  }
}
