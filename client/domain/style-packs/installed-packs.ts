import { computed, ref, shallowRef } from 'vue'
import type { stylePacks, StylePackSummary } from '../../../shared/bridge/style-packs.ts'
import type { PageApi } from '../../../shared/bridge/define.ts'
import { getBridge } from '../../core/build.ts'

type PacksBridge = PageApi<typeof stylePacks>
type Change = { ok: boolean }

/** The templates on this computer. Nothing is read before `refresh`. */
export function useInstalledStylePacks() {
  const bridge = getBridge()?.stylePacks
  const packs = shallowRef<readonly StylePackSummary[]>([])
  const loading = ref(true)
  const failed = ref(false)

  async function refresh() {
    // The list of before stays on the screen.
    loading.value = bridge !== undefined && packs.value.length === 0
    try {
      if (bridge) packs.value = (await bridge.list()).packs
      failed.value = false
    } catch (error) {
      console.warn('[stylepacks] could not list style packs', error)
      failed.value = true
    }
    loading.value = false
  }

  /** Runs one change, and shows what has come of it. */
  async function mutate<Result extends Change>(change: (packs: PacksBridge) => Promise<Result>) {
    if (!bridge) return { ok: false, reason: 'write-failed' } as const
    try {
      const result = await change(bridge)
      if (result.ok) await refresh()
      return result
    } catch (error) {
      console.warn('[stylepacks] a style pack change failed', error)
      return { ok: false, reason: 'write-failed' } as const
    }
  }

  return {
    available: bridge !== undefined,
    loading,
    failed,
    ownPacks: computed(() => packs.value.filter(({ builtin }) => !builtin)),
    templates: computed(() => packs.value.filter(({ builtin }) => builtin)),
    refresh,
    mutate,
  }
}

export type InstalledStylePacks = ReturnType<typeof useInstalledStylePacks>

/** Newest first. Those of the program are for players who have none of their own. */
export function packOptions(packs: readonly StylePackSummary[]): readonly StylePackSummary[] {
  const own = packs.filter(({ builtin }) => !builtin)
  return own.length > 0 ? own.toSorted((a, b) => (b.updatedAtMs ?? 0) - (a.updatedAtMs ?? 0)) : packs
}
