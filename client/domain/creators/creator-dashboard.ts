import { readonly, ref, shallowRef } from 'vue'
import { useCreatorsApi, type CreatorDashboard } from './creators-api.ts'

const dashboard = shallowRef<CreatorDashboard>()
const loaded = ref(false)
let owner: string | undefined
let running: Promise<void> | undefined
/** An answer for an earlier user, or an earlier load, changes nothing. */
let generation = 0

function forget(nextOwner: string | undefined) {
  owner = nextOwner
  running = undefined
  dashboard.value = undefined
  loaded.value = false
}

async function read(keepsOld: boolean) {
  const current = ++generation
  try {
    const answer = await useCreatorsApi().getMyDashboard()
    if (current === generation) dashboard.value = answer
  } catch {
    if (current === generation && !keepsOld) dashboard.value = undefined
  }
  if (current !== generation) return
  loaded.value = true
  running = undefined
}

async function load(userKey: string | undefined, force = false) {
  if (!userKey) {
    generation++
    return forget(undefined)
  }
  if (userKey !== owner) forget(userKey)
  else if (running) return running
  else if (loaded.value && !force) return
  running = read(force && loaded.value)
  return running
}

/** One dashboard for all screens that show a part of it. */
export const useCreatorDashboard = () => ({ dashboard, loaded: readonly(loaded), load })
