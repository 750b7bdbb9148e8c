/*
 * Decides whether the saved source of the open template may be published, sends it, and translates
 * the service's answer into a message. A hash of the saved source is compared with the hash
 * remembered at the last publication, which shows whether anything has changed. `publish` guards
 * against a second call and waits for the synchronization, then `send` handles each kind of
 * answer. The quota's waiting time feeds both the button's label and the reason for blocking, and
 * a rejection stays a reason until the saved source changes or publishing succeeds.
 */
import { computed, onMounted, reactive, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { drawsTooMuch } from '../../../../shared/style-packs/drawn-amount.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import {
  ownPacksByLocalId,
  type PackDetail,
  type PackVisibility,
  type PublishRequest,
  rememberOwnPack,
  stylePackApi,
  syncCommunityPacks,
} from '../../../domain/style-packs/community-packs.ts'
import { sourceHash } from '../../../domain/style-packs/source-hash.ts'
import type { PackEditor } from '../use-pack-editor.ts'
import { waitLabel } from './publish-wait.ts'
import { usePublishQuota } from './use-publish-quota.ts'

type Published = { ok: true; detail: PackDetail } | { ok: false; message: string }

/**
 * Searches the text of the saved source, so a font counts as soon as the field is written there,
 * with or without spaces before the colon.
 */
const USES_OWN_FONT = /\buserFontId\s*:/

/**
 * Stores the service's answer under the local id. The hash must belong to the source that was
 * sent, because `blockedReason` later compares the saved source with it.
 */
function remember(detail: PackDetail, localId: string, latestSourceHash: string) {
  rememberOwnPack(localId, {
    packId: detail.packId,
    sourcePackId: detail.sourcePackId ?? localId,
    name: detail.name,
    visibility: detail.visibility,
    status: detail.status,
    latestVersionNumber: detail.latestVersionNumber ?? null,
    latestSourceHash,
    latestPreviewStatus: detail.version?.previewStatus ?? null,
    listedVersionNumber: detail.listedVersionNumber,
    draftDefinition: null,
    forkedFrom: detail.forkedFrom ?? null,
  })
}

/** Whether the open template can be published, and the reason if it can't. */
export function usePackPublishing(document: PackEditor['document']) {
  const { t, locale } = useI18n()
  const say = (key: string, values: Record<string, unknown> = {}) =>
    t(`pages.captures.stylePacks.publish.${key}`, values)
  const session = useAuthenticationStore()
  const { quota, waitSec, refresh } = usePublishQuota()
  const publishing = ref(false)
  const rejected = ref<string>()
  const savedHash = ref<string>()

  // Kept as a promise so that `publish` can wait for a synchronization that is still running.
  let synced: Promise<boolean> | undefined
  /** Learns what the service has done since, such as listing the version that was published last. */
  function catchUp() {
    synced = syncCommunityPacks()
  }
  onMounted(catchUp)
  watch(
    () => document.savedSource,
    async (source) => {
      // Cleared before the hash is calculated, so that the old hash and the old rejection aren't
      // applied to the new source.
      savedHash.value = undefined
      rejected.value = undefined
      const hash = source === null ? undefined : await sourceHash(source)
      // Hashing takes time. If the source was saved again meanwhile, this result is outdated and
      // is dropped.
      if (source === document.savedSource) savedHash.value = hash
    },
    { immediate: true },
  )

  const gallery = computed(() => ownPacksByLocalId.value.get(document.packId))
  // Null both for a template that was never published and for one that isn't active, so the label
  // then offers a first publication instead of a new version.
  const publishedVersion = computed(() =>
    gallery.value?.status === 'ACTIVE' ? gallery.value.latestVersionNumber : null,
  )
  const waitText = computed(() => waitLabel(waitSec.value, locale.value))

  // While a wait is running, 0 publishes left means the daily limit; with some left, it's only the
  // pause between two publications.
  function quotaReason() {
    if (waitSec.value === 0 || !quota.value) return undefined
    const { publishesLeftToday, dailyLimit: limit } = quota.value
    return say(`blocked.${publishesLeftToday === 0 ? 'dailyLimit' : 'cooldown'}`, { limit, time: waitText.value })
  }
  // The first reason that applies wins. Signing in and saving come first, because the later checks
  // need a saved source; the quota and the last rejection come at the end.
  const blockedReason = computed(() => {
    if (!session.isAuthenticated) return say('blocked.signIn')
    if (document.isNew || document.dirty || document.savedSource === null) return say('blocked.unsaved')
    if (gallery.value?.status === 'REMOVED') return say('blocked.removed')
    if (USES_OWN_FONT.test(document.savedSource)) return say('blocked.userFont')
    if (drawsTooMuch(document.draft)) return say('blocked.tooMuch')
    if (publishedVersion.value !== null && savedHash.value === gallery.value?.latestSourceHash)
      return say('blocked.unchanged', { version: publishedVersion.value })
    return quotaReason() ?? rejected.value
  })
  const label = computed(() => {
    if (publishing.value) return say('publishing')
    if (waitSec.value > 0) return say('waitLabel', { time: waitText.value })
    return say(publishedVersion.value === null ? 'button' : 'newVersion')
  })

  async function publish(visibility: PackVisibility, note: string): Promise<Published> {
    const source = document.savedSource
    // Takes the source once, so that saving during the waits below doesn't change what is sent.
    if (source === null || publishing.value) return { ok: false, message: say('blocked.unsaved') }
    publishing.value = true
    try {
      await synced // otherwise, a new version could be published as a separate template
      return await send({
        source,
        visibility,
        ...(note.trim() && { note: note.trim() }),
        ...(gallery.value && { packId: gallery.value.packId }),
      })
    } finally {
      publishing.value = false
    }
  }

  async function send(request: PublishRequest): Promise<Published> {
    // Read before the request, so the answer is stored under the id that was open when sending
    // began.
    const localId = document.packId
    const [answer, hash] = await Promise.all([stylePackApi.publish(request), sourceHash(request.source)])
    switch (answer.status) {
      case 'ok':
        remember(answer.data, localId, hash)
        rejected.value = undefined
        // Not awaited, since the result doesn't depend on the new quota.
        void refresh()
        return { ok: true, detail: answer.data }
      case 'rejected': {
        const { message, path } = answer.rejection
        // With a path, the text becomes `message (path)`, which tells the player where the problem
        // is.
        rejected.value = path ? `${message} (${path})` : message
        return { ok: false, message: rejected.value }
      }
      case 'rate-limited':
        // Must finish first, because `quotaReason` reads the waiting time that it brings.
        await refresh()
        return { ok: false, message: quotaReason() ?? (answer.message || say('failed')) }
      case 'conflict':
        void syncCommunityPacks() // it may have been published before, from another computer or without an answer
        return { ok: false, message: answer.message || say('failed') }
      default:
        return { ok: false, message: say('failed') }
    }
  }

  return reactive({
    gallery,
    publishedVersion,
    defaultVisibility: computed<PackVisibility>(() =>
      publishedVersion.value === null ? 'PUBLIC' : (gallery.value?.visibility ?? 'PUBLIC'),
    ),
    publishing,
    blockedReason,
    label,
    quota,
    waitSec,
    waitLabel: waitText,
    catchUp,
    publish,
  })
}
export type PackPublishing = ReturnType<typeof usePackPublishing>
