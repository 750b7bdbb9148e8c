import { onScopeDispose, readonly, ref } from 'vue'
import { getBridge } from '../../core/build.ts'

/** Whether a game runs on this machine. */
export function useInGame() {
  const bridge = getBridge()
  const isInGame = ref(false)
  let hasNews = false

  function follow(isRunning: boolean) {
    hasNews = true
    isInGame.value = isRunning
  }
  if (bridge) {
    onScopeDispose(bridge.onGameLaunched(() => follow(true)))
    onScopeDispose(bridge.onGameLeft(() => follow(false)))
    bridge.isInGame().then(
      (isRunning) => hasNews || (isInGame.value = isRunning), // an event that came first is newer
      () => {},
    )
  }
  return readonly(isInGame)
}
