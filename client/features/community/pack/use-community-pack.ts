/*
 * Loads a template together with its versions and returns one reactive object with the state and
 * actions for the page that shows it. `read` holds the loaded data, and successful actions write a
 * changed detail back through `show`, so the page updates without loading again. The actions that
 * call the service go through `run`, which shares the `busy` flag between them and handles
 * failures in one place. A watcher resets the choices made for a template when a load begins.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute } from 'vue-router'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { useWhileVisible } from '../../../core/screen/while-visible.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useRequireAuth } from '../../../core/session/require-auth.ts'
import { readStored, writeStored } from '../../../core/stored-values.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import {
  type PackAnswer,
  type PackDetail,
  type PackVisibility,
  stylePackApi,
  syncCommunityPacks,
} from '../../../domain/style-packs/community-packs.ts'

/**
 * Ten seconds between two checks for finished previews.
 */
const PREVIEW_POLL_MS = 10_000

/** The key for a newer version that the player has declined. */
const keepKey = (packId: string) => `style-pack-keep:${packId}`

/** A template with its versions. If these can't be loaded, the page is shown without them. */
async function readWithVersions(packId: string) {
  // Both requests start together, but the detail alone decides the status. A failed version list
  // becomes an empty one.
  const [found, list] = await Promise.all([stylePackApi.getDetail(packId), stylePackApi.getVersions(packId)])
  if (found.status !== 'ok') return { status: found.status === 'not-found' ? 'not-found' : 'error' } as const
  return { status: 'ok', data: { detail: found.data, versions: list.status === 'ok' ? list.data : [] } } as const
}

/** A published template, and what its viewer can do with it. */
export function useCommunityPack(packId: () => string) {
  const { t } = useI18n()
  const word = (key: string, values: Record<string, unknown> = {}) =>
    t(`pages.community.stylePacks.details.${key}`, values)
  const toast = useKestovaToast()
  const route = useRoute()
  const requireAuth = useRequireAuth()

  const read = useRead(() => readWithVersions(packId()), { by: packId })
  const detail = computed(() => read.data?.detail)
  useWhileVisible(() => {
    // Polls for the owner while the previews are pending and not stale. The condition is read
    // again on each run, so polling ends once a refresh brings another status.
    const { owner, version } = detail.value ?? {}
    if (owner && version?.previewStatus === 'PENDING' && !version.previewStale) void read.refresh()
  }, PREVIEW_POLL_MS)
  const busy = ref(false)
  const fork = shallowRef<PackDetail>()
  const keptVersion = ref<number>()
  const previewIndex = ref(0)
  const isLiveFailed = ref(false)
  watch(
    () => read.status,
    (status) => {
      if (status !== 'loading') return
      fork.value = undefined
      // A missing or non-numeric value becomes 0 or NaN, and `|| undefined` turns both into
      // "nothing declined".
      keptVersion.value = Number(readStored(keepKey(packId()))) || undefined
      previewIndex.value = 0
      isLiveFailed.value = false
    },
    { immediate: true },
  )
  // The empty list is a default that loaded versions override, so replacing the detail keeps the
  // list that is already there.
  const show = (next: PackDetail) => read.put({ versions: [], ...read.data, detail: next })

  /** Only makes one request at a time. Its result is ignored if another template has been opened. */
  async function run<Data>(
    call: (id: string) => Promise<PackAnswer<Data>>,
    apply: (data: Data, shown: PackDetail) => void,
  ) {
    if (busy.value) return
    // Taken before the request, because `packId()` may name another template by the time the
    // answer arrives.
    const id = packId()
    busy.value = true
    const answer = await call(id)
    busy.value = false
    if (answer.status !== 'ok') {
      // Its author may have taken it back. Then the page says that it is gone.
      if (answer.status === 'not-found') await read.refresh()
      // After a refresh that found nothing there is no detail left, so no toast is shown on top of
      // the page's own message.
      if (detail.value) toast.showError((answer.status === 'conflict' && answer.message) || word('actionFailed'))
      return
    }
    // Runs even if the viewer has moved on, since the change itself has succeeded. Nothing waits
    // for it.
    void syncCommunityPacks()
    if (id === packId() && detail.value) apply(answer.data, detail.value)
  }

  return reactive({
    detail,
    versions: computed(() => read.data?.versions ?? []),
    status: computed(() => read.status),
    busy,
    fork,
    previewIndex,
    isLiveFailed,
    isRemoved: computed(() => detail.value?.status === 'REMOVED'),
    /** The newer version that replaces the player's, if they want it. */
    offeredVersion: computed(() => {
      // With version 2 saved and 3 listed, this offers 3. After `keep()` it offers nothing until 4
      // is listed. Owners get no offer, nor do viewers who haven't saved the template.
      const { owner, savedVersionNumber: saved, listedVersionNumber: listed } = detail.value ?? {}
      if (owner || !saved || !listed || saved >= listed || keptVersion.value === listed) return undefined
      return listed
    }),

    load: read.load,
    add: (version?: number) =>
      requireAuth(route.fullPath) &&
      run(
        (id) => stylePackApi.save(id, version),
        (next) => {
          show(next)
          toast.showSuccess(word('added', { version: next.savedVersionNumber }))
        },
      ),
    remove: () =>
      run(
        (id) => stylePackApi.unsave(id),
        (_, shown) => show({ ...shown, savedVersionNumber: null, saveCount: Math.max(0, shown.saveCount - 1) }),
      ),
    // Sends nothing to the service. The ref withdraws the offer at once, and the stored value does
    // so on later visits.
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
        (made, shown) => {
          productEvents.stylePackCreated('fork')
          fork.value = made
          show({ ...shown, forkCount: shown.forkCount + 1 })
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
