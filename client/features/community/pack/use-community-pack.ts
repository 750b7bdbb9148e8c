import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute } from 'vue-router'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { useRequireAuth } from '../../../core/session/require-auth.ts'
import { readStored, writeStored } from '../../../core/stored-values.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import {
  type PackAnswer,
  type PackDetail,
  type PackVersion,
  type PackVisibility,
  stylePackApi,
  syncCommunityPacks,
} from '../../../domain/style-packs/community-packs.ts'

/** Which version the player keeps though there is a newer one, by template. */
const keepKey = (packId: string) => `style-pack-keep:${packId}`

/** One published template, and what its viewer can do with it. */
export function useCommunityPack(packId: () => string) {
  const { t } = useI18n()
  const word = (key: string, values: Record<string, unknown> = {}) =>
    t(`pages.community.stylePacks.details.${key}`, values)
  const toast = useKestovaToast()
  const route = useRoute()
  const requireAuth = useRequireAuth()

  const detail = shallowRef<PackDetail>()
  const versions = shallowRef<readonly PackVersion[]>([])
  const status = ref<'loading' | 'done' | 'not-found' | 'error'>('loading')
  const busy = ref(false)
  const fork = shallowRef<PackDetail>()
  const keptVersion = ref<number>()
  const previewIndex = ref(0)
  const isLiveFailed = ref(false)

  async function load() {
    const id = packId()
    status.value = 'loading'
    fork.value = undefined
    isLiveFailed.value = false
    previewIndex.value = 0
    const [found, list] = await Promise.all([stylePackApi.getDetail(id), stylePackApi.getVersions(id)])
    if (id !== packId()) return
    detail.value = found.status === 'ok' ? found.data : undefined
    versions.value = list.status === 'ok' ? list.data : []
    keptVersion.value = Number(readStored(keepKey(id))) || undefined
    if (found.status === 'ok') status.value = 'done'
    else status.value = found.status === 'not-found' ? 'not-found' : 'error'
  }
  watch(packId, load, { immediate: true })

  /** One at a time. What comes of it counts only while its template is still the one that shows. */
  async function run<Data>(
    call: (id: string) => Promise<PackAnswer<Data>>,
    apply: (shown: PackDetail, data: Data) => void,
  ) {
    if (busy.value) return
    const id = packId()
    busy.value = true
    const answer = await call(id)
    busy.value = false
    const isShown = id === packId() && detail.value !== undefined
    if (answer.status === 'ok') {
      if (isShown) apply(detail.value!, answer.data)
    } else toast.showError((answer.status === 'conflict' && answer.message) || word('actionFailed'))
  }
  const show = (_: PackDetail, next: PackDetail) => void (detail.value = next)

  return reactive({
    detail,
    versions,
    status,
    busy,
    fork,
    previewIndex,
    isLiveFailed,
    isRemoved: computed(() => detail.value?.status === 'REMOVED'),
    /** The version that the player could take in place of their own. */
    offeredVersion: computed(() => {
      const { owner, savedVersionNumber: saved, listedVersionNumber: listed } = detail.value ?? {}
      if (owner || !saved || !listed || saved >= listed || keptVersion.value === listed) return undefined
      return listed
    }),

    load,
    add: (version?: number) =>
      requireAuth(route.fullPath) &&
      run(
        (id) => stylePackApi.save(id, version),
        (_, next) => {
          detail.value = next
          toast.showSuccess(word('added', { version: next.savedVersionNumber }))
          void syncCommunityPacks()
        },
      ),
    remove: () =>
      run(
        (id) => stylePackApi.unsave(id),
        (shown) => {
          detail.value = { ...shown, savedVersionNumber: null, saveCount: Math.max(0, shown.saveCount - 1) }
          void syncCommunityPacks()
        },
      ),
    keep() {
      const listed = detail.value?.listedVersionNumber
      if (!listed) return
      keptVersion.value = listed
      writeStored(keepKey(packId()), String(listed))
    },
    makeFork: () =>
      requireAuth(route.fullPath) &&
      run(
        (id) => stylePackApi.fork(id),
        (shown, made) => {
          productEvents.stylePackCreated('fork')
          fork.value = made
          detail.value = { ...shown, forkCount: shown.forkCount + 1 }
          void syncCommunityPacks()
        },
      ),
    setVisibility: (visibility: PackVisibility) =>
      visibility === detail.value?.visibility
        ? undefined
        : run((id) => stylePackApi.setVisibility(id, visibility), show),
    retryPreviews() {
      const number = detail.value?.version?.versionNumber
      return number === undefined ? undefined : run((id) => stylePackApi.retryPreview(id, number), show)
    },
  })
}
export type CommunityPack = ReturnType<typeof useCommunityPack>
