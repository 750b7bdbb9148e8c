import { defineStore } from 'pinia'
import { reactive, ref, toRefs } from 'vue'
import { getFeatureFlags } from './config-api.ts'
import { failureText } from './http.ts'

/** Screens that exist, but not for everybody yet. */
export type FeatureFlag = 'pathlume' | 'activities' | 'mixedFeed'

export const useFeatureFlagStore = defineStore('featureFlags', () => {
  const flags = reactive<Record<FeatureFlag, boolean>>({ pathlume: false, activities: false, mixedFeed: false })
  /** Until then, all of them count as off. */
  const isKnown = ref(false)
  let loading: Promise<void> | undefined

  async function read() {
    try {
      const answer = await getFeatureFlags()
      for (const name of Object.keys(flags) as FeatureFlag[]) flags[name] = answer[name] === true
    } catch (error) {
      console.error('Failed to load feature flags:', failureText(error))
      loading = undefined
    }
    isKnown.value = true
  }

  return {
    ...toRefs(flags),
    isKnown,
    /** Asks once; after a failure the next call asks again. */
    load: () => (loading ??= read()),
    isEnabled: (name: FeatureFlag) => flags[name],
  }
})
