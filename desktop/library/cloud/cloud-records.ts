import { z } from 'zod'
import { apiPath, type Answer, type ServiceApi } from '../../service/service-api.ts'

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
    .object({ platform: text, platformExperienceId: z.string(), ugcExperienceId: text, name: text, iconUrl: text })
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

export interface CaptureFacts {
  capturedAt?: string
  durationSec?: number
  gameName?: string
  robloxUniverseId?: string
}

/** The player's cloud library as the service keeps it. */
export interface CloudRecords {
  /** `complete` is false when there is more than was read. */
  list(): Promise<{ rows: CloudRow[]; complete: boolean }>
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
const MAX_PAGES = 10

const rowsOf = <T>(schema: z.ZodType<T>, { ok, ...answer }: Answer): T[] =>
  ok && 'body' in answer && Array.isArray(answer.body)
    ? answer.body.flatMap((entry) => schema.safeParse(entry).data ?? [])
    : []

function copyAnswer(answer: Answer): CloudCopyAnswer {
  const found = answer.ok ? row.safeParse(answer.body).data : undefined
  return { cloudClipId: found?.cloudClipId ?? null, checked: found !== undefined || answer.status === 404 }
}

export function createCloudRecords(api: ServiceApi): CloudRecords {
  async function patch(cloudClipId: string, field: string, json: object) {
    return (await api.call('PATCH', apiPath`/api/cloud-clips/${cloudClipId}/${field}`, { json })).ok
  }

  return {
    async list() {
      const rows: CloudRow[] = []
      for (let page = 0; page < MAX_PAGES; page += 1) {
        const answer = await api.call('GET', `/api/cloud-clips?page=${page}&size=${PAGE_SIZE}`)
        if (!answer.ok || !Array.isArray(answer.body)) return { rows, complete: false }
        rows.push(...rowsOf(row, answer))
        if (answer.body.length < PAGE_SIZE) return { rows, complete: true }
      }
      return { rows, complete: false }
    },
    async get(cloudClipId) {
      const answer = await api.call('GET', apiPath`/api/cloud-clips/${cloudClipId}`)
      return answer.ok ? row.safeParse(answer.body).data : undefined
    },
    find: async (cloudClipId) => copyAnswer(await api.call('GET', apiPath`/api/cloud-clips/${cloudClipId}`)),
    findByHash: async (hash) => copyAnswer(await api.call('GET', apiPath`/api/cloud-clips/by-hash/${hash}`)),
    async companions(cloudClipId) {
      const answer = await api.call('GET', apiPath`/api/cloud-clips/${cloudClipId}/companions`)
      return answer.ok ? rowsOf(companionRow, answer) : undefined
    },
    setTitle: (cloudClipId, title) => patch(cloudClipId, 'title', { title }),
    setGame: (cloudClipId, gameName) => patch(cloudClipId, 'game', { gameName }),
    setManifest: (cloudClipId, manifest) => patch(cloudClipId, 'manifest', { manifest }),
    setCapture: (cloudClipId, facts) => patch(cloudClipId, 'capture', facts),
  }
}
