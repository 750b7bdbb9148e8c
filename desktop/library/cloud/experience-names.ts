import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import type { ClipExperience } from '../../../shared/records/library.ts'
import { apiPath, type ServiceApi } from '../../service/service-api.ts'

const TIMEOUT_MS = 4000

const text = z.string().min(1).optional().catch(undefined)
const answer = z.object({ ugcExperienceId: text, name: text, iconUrl: text })

/** Completes the record of a game made by players with its name and picture; nothing when they cannot be had. */
export function createExperienceNames(api: ServiceApi) {
  const known = new Map<string, z.infer<typeof answer>>()

  return async function nameExperience(experience: ClipExperience): Promise<ClipExperience | undefined> {
    const { platform, platformExperienceId: id } = experience
    const key = `${platform}:${id}`
    if (!known.has(key)) {
      const found = await api.call('POST', apiPath`/api/ugc/roblox/${id}`, { timeoutMs: TIMEOUT_MS })
      const { data } = answer.safeParse(found.ok && found.body)
      if (!data) return undefined
      if (!data.name) return defined({ ...experience, ...data })
      known.set(key, data)
    }
    return defined({ ...experience, ...known.get(key) })
  }
}
