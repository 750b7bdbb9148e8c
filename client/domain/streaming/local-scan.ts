import { ref, type Ref } from 'vue'
import { getBridge } from '../../core/build.ts'

/** Whether recordings can be searched for social moments on this machine: so it is until the host denies it. */
export function useLocalScanOffered(): Ref<boolean> {
  const isOffered = ref(true)
  getBridge()
    ?.vod?.localScanOffered()
    .then(
      (offered) => (isOffered.value = offered),
      () => {},
    )
  return isOffered
}
