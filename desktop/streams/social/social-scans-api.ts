/*
 * Talks to the service that scores a recording's sound remotely. A scan goes through `upload`,
 * `start`, repeated `status` and, once there is a result address, `fetchWindows`; the caller keeps
 * this order and carries the id along. Calls to the service share one check of sign-in and errors,
 * while the sound and the scores travel directly to and from the addresses it hands out.
 */
import { stat } from 'node:fs/promises'
import { z } from 'zod'
import { steadyFetch } from '../../files/steady-fetch.ts'
import { readCounted } from '../../service/read-counted.ts'
import { sendStream } from '../../service/send-stream.ts'
import type { Answer, ServiceApi } from '../../service/service-api.ts'
import type { SoundWindow } from './sound-scores.ts'

const uploadPlace = z.object({ uploadId: z.string().min(1), uploadUrl: z.url({ protocol: /^https?$/ }) })
/**
 * `state` is any string, so a state that is new to this code still parses. The address and the
 * error may be null or absent.
 */
const scanStatus = z.object({
  state: z.string(),
  resultUrl: z.url({ protocol: /^https?$/ }).nullish(),
  error: z.string().nullish(),
})
const share = z.number()
/**
 * Positive numbers keep the division by `sampleRate` sound. A row with more or fewer than six
 * values makes the whole result fail.
 */
const scanResult = z.object({
  windowSamples: z.number().positive(),
  hopSamples: z.number().positive(),
  sampleRate: z.number().positive(),
  /** Laughter, hype, scream, chatter, speech and the game's own sound. */
  rows: z.array(z.tuple([share, share, share, share, share, share])),
})

type ScanStatus = z.infer<typeof scanStatus>

/** The service's own ears. A call that fails rejects. */
export interface SocialScansApi {
  /** Sends the sound of a file, and answers the id of its scan. */
  upload(path: string, durationSec: number, signal: AbortSignal): Promise<string>
  start(uploadId: string): Promise<void>
  status(uploadId: string): Promise<ScanStatus>
  /** What was heard in a file that starts there in its recording. */
  fetchWindows(resultUrl: string, startMs: number, signal: AbortSignal): Promise<SoundWindow[]>
}

/**
 * Thrown as the message of an error, so callers can compare against it.
 */
export const NOT_SIGNED_IN = 'not-signed-in'
/** The service has no such scan, or not for the account that is signed in now. */
export const UNKNOWN_SCAN = 'the API answered 404'

export function createSocialScansApi(service: Pick<ServiceApi, 'isSignedIn' | 'call'>): SocialScansApi {
  // Takes a function instead of a promise, so that nothing is sent while nobody is signed in.
  async function bodyOf<Body>(call: () => Promise<Answer<Body>>): Promise<Body> {
    if (!service.isSignedIn()) throw new Error(NOT_SIGNED_IN)
    const answer = await call()
    if (answer.ok) return answer.body
    // For a 404 this has to spell exactly `UNKNOWN_SCAN`; change both together. A status below 400
    // is no HTTP error, so the answer's own message is used.
    throw new Error(answer.status >= 400 ? `the API answered ${answer.status}` : answer.message)
  }

  return {
    async upload(path, durationSec, signal) {
      const { size } = await stat(path)
      // Whole seconds, rounded up and at least one: 0.4 becomes 1 and 61.2 becomes 62.
      const body = { durationSeconds: Math.max(1, Math.ceil(durationSec)), bytes: size }
      const place = await bodyOf(() =>
        service.call('POST /api/social-scans/uploads', { body }, { answer: uploadPlace }),
      )
      // The same size is announced to the service, set as the length here and given to
      // `readCounted`, so all three describe the file as it was at `stat`.
      const headers = { 'Content-Type': 'audio/ogg', 'Content-Length': size }
      const request = { method: 'PUT' as const, headers, content: readCounted({ path, size }) }
      // The signal covers this transfer only, not the call for a place before it.
      const { status } = await sendStream(place.uploadUrl, request, signal)
      if (status < 200 || status >= 300) throw new Error(`the upload answered ${status}`)
      return place.uploadId
    },
    start: (scanId) => bodyOf(() => service.call('POST /api/social-scans/:scanId/start', { scanId, body: {} })),
    status: (scanId) => bodyOf(() => service.call('GET /api/social-scans/:scanId', { scanId }, { answer: scanStatus })),
    async fetchWindows(resultUrl, startMs, signal) {
      const response = await steadyFetch(resultUrl, { signal })
      if (!response.ok) throw new Error(`the scores answered ${response.status}`)
      const { windowSamples, hopSamples, sampleRate, rows } = scanResult.parse(await response.json())
      // Rounding comes after multiplying by the row, so errors don't add up. With a hop of 5,000
      // samples at 16,000 a second, row 2 starts at 625 ms, where two rounded hops of 313 would
      // give 626.
      const toMs = (samples: number) => Math.round((samples / sampleRate) * 1000)
      // The order of these names is the order of the values in a row.
      return rows.map(([laughter, hype, scream, chatter, speech, gameAudio], row) => ({
        offsetMs: startMs + toMs(row * hopSamples),
        durationMs: toMs(windowSamples),
        scores: { laughter, hype, scream, chatter, speech, gameAudio },
      }))
    },
  }
}
