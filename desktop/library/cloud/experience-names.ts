/*
 * Asks the service for the name and picture of a game and merges them into the caller's record.
 * Answers that carry a name are kept for as long as the returned function lives, so a second call
 * for the same game needs no request.
 */
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import type { ClipExperience } from '../../../shared/records/library.ts'
import type { ServiceApi } from '../../service/service-api.ts'

const TIMEOUT_MS = 4000

/**
 * An empty or non-text field counts as absent and does not make the whole answer invalid.
 */
const text = z.string().min(1).optional().catch(undefined)
const knownExperience = z.object({ ugcExperienceId: text, name: text, iconUrl: text })

/** Completes the record of a game made by players with its name and picture; nothing when they cannot be had. */
export function createExperienceNames(api: ServiceApi) {
  const known = new Map<string, z.infer<typeof knownExperience>>()

  return async function nameExperience(experience: ClipExperience): Promise<ClipExperience | undefined> {
    const { platform, platformExperienceId: id } = experience
    const key = `${platform}:${id}`
    if (!known.has(key)) {
      const answer = await api.call(
        'POST /api/ugc/roblox/:experienceId',
        { experienceId: id },
        { answer: knownExperience, timeoutMs: TIMEOUT_MS },
      )
      if (!answer.ok) return undefined
      // An answer without a name is used but not kept, so the next call for this game asks again.
      if (!answer.body.name) return defined({ ...experience, ...answer.body })
      known.set(key, answer.body)
    }
    return defined({ ...experience, ...known.get(key) })
  }
}
