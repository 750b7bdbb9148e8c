/*
 * Finds out which templates cannot be used, and why. Each is read and parsed for the images among
 * its elements, then one question covers the images of all of them, and the answers become a map
 * that holds only templates with a problem. Where the program fails to answer, no template is
 * blamed. `useStylePackProblems` keeps the result of the latest check.
 */
import { ref, shallowRef } from 'vue'
import type { PackSource, StylePackSummary } from '../../../shared/bridge/style-packs.ts'
import { getBridge } from '../../core/build.ts'
import { findMissingStyleAssets } from './style-assets.ts'

/** Why a template cannot be used. */
export type PackProblem = 'unreadable' | 'missingImage'
export type PackProblems = ReadonlyMap<string, PackProblem>

export const firstUsablePack = (packs: readonly StylePackSummary[], problems: PackProblems) =>
  packs.find(({ id }) => !problems.has(id))?.id ?? ''

export async function findStylePackProblems(
  packs: readonly StylePackSummary[],
  read: (packId: string) => Promise<PackSource | { ok: false; reason: string }>,
  findMissing: (assetIds: readonly string[]) => Promise<readonly string[]>,
): Promise<PackProblems> {
  // It knows thousands of icons: only who chooses a template needs it.
  const { loadStylePackYaml } = await import('../../../shared/style-packs/pack-text.ts')

  /** Nothing for a template that cannot be read. */
  async function imagesOf(id: string): Promise<readonly string[] | undefined> {
    let answer
    try {
      answer = await read(id)
    } catch {
      return [] // the program did not answer: that is no fault of the template's
    }
    // Here the program did answer, but without a text, so the template counts as unreadable.
    if (!('source' in answer)) return undefined
    try {
      return loadStylePackYaml(answer.source).elements.flatMap((each) => (each.type === 'image' ? [each.assetId] : []))
    } catch {
      return undefined
    }
  }

  const images = new Map(await Promise.all(packs.map(async ({ id }) => [id, await imagesOf(id)] as const)))
  // Each image is asked for once, however many templates use it.
  const used = [...new Set([...images.values()].flatMap((ids) => ids ?? []))]
  // With no images nothing is asked, and a question that fails counts as nothing missing.
  const missing = new Set(
    used.length === 0
      ? []
      : await findMissing(used).catch((error: unknown) => {
          console.warn('[stylepacks] could not ask which pack images are missing', error)
          return []
        }),
  )
  const problemOf = (ids: readonly string[] | undefined): PackProblem | undefined => {
    // An empty list is not caught here: it stands for a template without images, which is fine.
    if (!ids) return 'unreadable'
    return ids.some((each) => missing.has(each)) ? 'missingImage' : undefined
  }
  const problems = new Map<string, PackProblem>()
  for (const [id, ids] of images) {
    const problem = problemOf(ids)
    if (problem) problems.set(id, problem)
  }
  return problems
}

export function useStylePackProblems() {
  const problems = shallowRef<PackProblems>(new Map())
  const checking = ref(false)
  let latest = 0

  return {
    problems,
    checking,
    async check(packs: readonly StylePackSummary[]) {
      const bridge = getBridge()?.stylePacks
      // Leaves the earlier result as it is.
      if (!bridge || packs.length === 0) return
      const call = ++latest
      checking.value = true
      const found = await findStylePackProblems(packs, bridge.get, findMissingStyleAssets)
      // A newer check has begun meanwhile. It will set the result and end `checking`, so this one
      // touches neither.
      if (call !== latest) return
      problems.value = found
      checking.value = false
    },
  }
}
