/*
 * Reads and edits the player's clips through the service API, and checks the rows that come back
 * against zod schemas. Failed calls are not thrown here but turned into plain values: undefined,
 * false, or an answer with `checked` false. Callers rely on these to tell a clip that is gone from
 * a service that could not say.
 */
import { z } from 'zod'
import type { CaptureFacts } from '../../../shared/service/clips.ts'
import type { Answer, ServiceApi } from '../../service/service-api.ts'

/**
 * An empty or wrongly typed value becomes undefined, so one bad optional field does not cost the
 * whole row. `cloudClipId` has no such fallback: a row without it cannot be read.
 */
const text = z.string().min(1).optional().catch(undefined)

const row = z.object({
  cloudClipId: z.string(),
  clipUrl: text,
  origin: text,
  mediaKind: text,
  title: text,
  gameName: text,
  capturedAt: text,
  durationSec: z.number().optional().catch(undefined),
  sizeBytes: z.number().optional().catch(undefined),
  contentHash: text,
  render: z.boolean().optional().catch(undefined),
  /** JSON. */
  manifest: text,
  ugc: z
    .object({ platformExperienceId: z.string(), ugcExperienceId: text, name: text, iconUrl: text })
    .optional()
    .catch(undefined),
  sharedByDisplayName: text,
})
/** A clip as the service lists it. */
export type CloudRow = z.infer<typeof row>

const companionRow = z.object({ kind: z.string(), url: z.string(), details: z.string().optional().catch(undefined) })
export type CompanionRow = z.infer<typeof companionRow>

/** `checked` is false when the service could not tell. */
export interface CloudCopyAnswer {
  cloudClipId: string | null
  checked: boolean
}

/** The player's cloud library as the service keeps it. */
export interface CloudRecords {
  /** `complete` is false when there is more than was read: too much, or `refused` by the service. */
  list(): Promise<{ rows: CloudRow[]; complete: boolean; refused: boolean }>
  get(cloudClipId: string): Promise<CloudRow | undefined>
  find(cloudClipId: string): Promise<CloudCopyAnswer>
  findByHash(contentHash: string): Promise<CloudCopyAnswer>
  /** Nothing when the service could not tell. */
  companions(cloudClipId: string): Promise<CompanionRow[] | undefined>
  /** False when the service did not take it. */
  setTitle(cloudClipId: string, title: string): Promise<boolean>
  setGame(cloudClipId: string, gameName: string): Promise<boolean>
  setManifest(cloudClipId: string, manifest: string): Promise<boolean>
  setCapture(cloudClipId: string, facts: CaptureFacts): Promise<boolean>
}

const PAGE_SIZE = 100
/**
 * At 100 rows a page, a listing ends after 1000 rows at the latest.
 */
const MAX_PAGES = 10

/** One that cannot be read is left out, but counts. */
const rows = z.array(row.nullable().catch(null))
const companionRows = z.array(companionRow.nullable().catch(null))

/**
 * A 404 is a definite no and gives null with `checked` true; a 500 gives null with `checked`
 * false. `findCopy` forgets a link only after a definite no, so an outage does not cost the
 * player's links.
 */
const copyAnswer = (answer: Answer<CloudRow>): CloudCopyAnswer => ({
  cloudClipId: answer.ok ? answer.body.cloudClipId : null,
  checked: answer.ok || answer.status === 404,
})

export function createCloudRecords(api: ServiceApi): CloudRecords {
  const read = (cloudClipId: string) => api.call('GET /api/cloud-clips/:cloudClipId', { cloudClipId }, { answer: row })

  return {
    async list() {
      const found: CloudRow[] = []
      for (let page = 0; page < MAX_PAGES; page += 1) {
        const answer = await api.call('GET /api/cloud-clips', { query: { page, size: PAGE_SIZE } }, { answer: rows })
        // Rows of the pages before the refusal are still handed over.
        if (!answer.ok) return { rows: found, complete: false, refused: true }
        found.push(...answer.body.filter((each) => each !== null))
        // A short page is the last one. Unreadable rows count here as nulls: a page of 100 with 3
        // of them adds 97 rows, yet the reading goes on.
        if (answer.body.length < PAGE_SIZE) return { rows: found, complete: true, refused: false }
      }
      // Ten full pages have come without a short one, so the end was not seen. Nothing was
      // refused, though, and `searchLinks` takes the search as answered.
      return { rows: found, complete: false, refused: false }
    },
    async get(cloudClipId) {
      const answer = await read(cloudClipId)
      // A missing clip and a failed call look the same here; `find` keeps them apart.
      return answer.ok ? answer.body : undefined
    },
    find: async (cloudClipId) => copyAnswer(await read(cloudClipId)),
    findByHash: async (hash) =>
      copyAnswer(await api.call('GET /api/cloud-clips/by-hash/:hash', { hash }, { answer: row })),
    async companions(cloudClipId) {
      const answer = await api.call(
        'GET /api/cloud-clips/:cloudClipId/companions',
        { cloudClipId },
        { answer: companionRows },
      )
      // An empty list means that the service named no readable companions, undefined that the call
      // failed.
      return answer.ok ? answer.body.filter((each) => each !== null) : undefined
    },
    setTitle: async (cloudClipId, title) =>
      (await api.call('PATCH /api/cloud-clips/:cloudClipId/title', { cloudClipId, body: { title } })).ok,
    setGame: async (cloudClipId, gameName) =>
      (await api.call('PATCH /api/cloud-clips/:cloudClipId/game', { cloudClipId, body: { gameName } })).ok,
    // The manifest travels as one string inside the JSON body. On false, `settle` reports the copy
    // as not settled.
    setManifest: async (cloudClipId, manifest) =>
      (await api.call('PATCH /api/cloud-clips/:cloudClipId/manifest', { cloudClipId, body: { manifest } })).ok,
    // The facts are the body themselves, not wrapped under a key like the title, game and
    // manifest.
    setCapture: async (cloudClipId, facts) =>
      (await api.call('PATCH /api/cloud-clips/:cloudClipId/capture', { cloudClipId, body: facts })).ok,
  }
}
