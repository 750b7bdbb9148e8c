import { onScopeDispose, readonly, ref } from 'vue'
import { getBridge } from '../../core/build.ts'

/** Whether a game runs on this machine. */
export function useInGame() {
  const bridge = getBridge()
  const isInGame = ref(false)
  let isTold = false
  const take = (isStill: boolean) => () => {
    isTold = true
    isInGame.value = isStill
  }
  if (bridge) {
    onScopeDispose(bridge.onGameLaunched(take(true)))
    onScopeDispose(bridge.onGameLeft(take(false)))
    bridge.isInGame().then(
      (isSo) => isTold || (isInGame.value = isSo),
      () => {},
    )
  }
  return readonly(isInGame)
}
