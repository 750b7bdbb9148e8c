import { ref, type Ref } from 'vue'
import { getBridge } from '../../core/build.ts'

/**
 * What this machine downloads once to search recordings for social moments; nothing until the host has told, null where it
 * offers no such search.
 */
export function useLocalScanBytes(): Ref<number | null | undefined> {
  const bytes = ref<number | null>()
  getBridge()
    ?.vod?.localScanBytes()
    .then(
      (told) => (bytes.value = told),
      () => {},
    )
  return bytes
}
