import { watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { watchPlayer } from '../../../core/service/http.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { LibraryItem } from '../../captures/items.ts'
import { settleCloudClip, settleCloudCopy } from '../settled-copy.ts'

const STATUS_TOO_LARGE = 413

/** A clip that is about to be shared, as the share screens are given it. */
export interface ClipToShare {
  /** The clip itself, where the screen has it at hand; it goes into the cloud by itself. */
  readonly item?: LibraryItem | undefined
  /** Empty while the clip isn't in the cloud. */
  readonly cloudClipId?: string | null | undefined
  readonly clipTitle?: string | null | undefined
  /** It isn't called a clip then. */
  readonly isScreenshot?: boolean | undefined
  /** Puts the clip into the cloud, and tells the player itself when that fails. */
  readonly ensureCloud?: (() => Promise<string | null | undefined>) | undefined
}

/**
 * Finds the id of the clip's copy in the cloud, after bringing that up to date. Calls at the same time share one
 * search.
 */
export function useClipCopy(clip: ClipToShare) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  let search: Promise<string | null> | undefined
  watch(
    () => clip.cloudClipId,
    () => (search = undefined),
  )

  async function find(): Promise<string | null> {
    const { item, cloudClipId: knownId, ensureCloud } = clip
    const isSamePlayer = watchPlayer()
    const savedId = item ? undefined : knownId || (await ensureCloud?.())
    if (!isSamePlayer() || !(item || savedId)) return null
    const { ok, status, cloudClipId } = await (item ? settleCloudCopy(item) : settleCloudClip(savedId ?? ''))
    if (!isSamePlayer()) return null
    if (ok && cloudClipId) return cloudClipId
    toast.showError(t(`pages.captures.${status === STATUS_TOO_LARGE ? 'cloudTooLarge' : 'cloudFailed'}`))
    return null
  }

  return function settledId(): Promise<string | null> {
    if (search) return search
    const mine = find().finally(() => {
      if (search === mine) search = undefined
    })
    search = mine
    return mine
  }
}
