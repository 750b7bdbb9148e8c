/*
 * Carries out what players do with their templates and tells them how it went. Most actions pass
 * through `run`, which lets one through at a time and turns a refused answer into an error toast.
 * Changes to the installed templates go through `mutate`, while exporting a file asks the bridge
 * directly. After a success, the action itself shows the toast, and where a template was made, it
 * also reports that to the analytics.
 */
import { reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import type { StylePackSummary } from '../../../../shared/bridge/style-packs.ts'
import type { NEW_PACK_ID } from '../../../../shared/style-packs/pack.ts'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { ownPacksByLocalId, stylePackApi } from '../../../domain/style-packs/community-packs.ts'
import type { InstalledStylePacks } from '../../../domain/style-packs/installed-packs.ts'
import { packNameProblem } from '../../../domain/style-packs/pack-name.ts'

// Typed, because importing the value would load a file with thousands of icons.
const NEW_ID: typeof NEW_PACK_ID = 'new'
/** Chosen instead of a template to begin with an empty one. */
export const BLANK = 'blank'

type Answer = { ok: true } | { ok: false; reason: string }
/**
 * `as const` keeps `ok` as the literal false. With a plain boolean, the type would not fit
 * `Answer`.
 */
const notWritten = { ok: false, reason: 'write-failed' } as const

/** The id under which players see the template in the gallery. */
const galleryIdOf = ({ id, community }: StylePackSummary) =>
  community?.packId ?? ownPacksByLocalId.value.get(id)?.packId

/**
 * Turns a missing bridge, an empty answer and an exception into the same failed answer. `run`
 * doesn't catch exceptions, so without this the player would not be told.
 */
async function exportFile(id: string) {
  try {
    return (await getBridge()?.stylePacks.exportPackFile(id)) ?? notWritten
  } catch (error) {
    console.warn('[stylepacks] could not export a pack', error)
    return notWritten
  }
}

/** Creates, renames, copies, publishes and deletes templates. Only one action runs at a time. */
export function usePackActions({ mutate }: InstalledStylePacks) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const router = useRouter()
  const isBusy = ref(false)
  const word = (key: string, values: Record<string, string> = {}) => t(`pages.captures.stylePacks.toast.${key}`, values)

  function tellFailure(reason: string) {
    // The player ended it themselves, so there is nothing to report.
    if (reason === 'cancelled') return
    // Reasons without a text of their own get the general one: `write-failed` becomes `failed`.
    toast.showError(word(reason === 'invalid' ? 'invalid' : reason === 'too-large' ? 'tooLarge' : 'failed'))
  }

  /** Returns the result if the action succeeded. Otherwise, tells the player what went wrong, and returns undefined. */
  async function run<Result extends Answer>(work: () => Promise<Result>) {
    // Further calls are dropped, not queued, and without a toast. The flag is set before the first
    // await, so even two calls in the same tick can't both get through.
    if (isBusy.value || !getBridge()?.stylePacks) return undefined
    isBusy.value = true
    try {
      const answer = await work()
      if (answer.ok) return answer as Extract<Result, { ok: true }>
      tellFailure(answer.reason)
      return undefined
    } finally {
      // Also released if the work throws. The exception still reaches the caller, but the other
      // actions don't stay blocked.
      isBusy.value = false
    }
  }

  const edit = (packId: string, query = {}) => router.push({ name: 'style-pack-editor', params: { packId }, query })

  /** Also removes a template from the player's saved ones in the gallery. Otherwise, it would be installed again. */
  async function removeEverywhere({ id, community }: StylePackSummary) {
    if (community) {
      // The gallery comes first. If it can't be reached, the local template stays and the player
      // can try again. `not-found` is fine, because then there is nothing left to remove there.
      const { status } = await stylePackApi.unsave(community.packId)
      if (status !== 'ok' && status !== 'not-found') return notWritten
    }
    return mutate((packs) => packs.remove(id))
  }

  // `reactive` unwraps `isBusy`, so callers read it as a plain boolean. Read it from this object,
  // since a destructured copy would no longer change.
  return reactive({
    isBusy,
    edit: ({ id }: StylePackSummary) => edit(id),
    openGallery(pack: StylePackSummary) {
      const id = galleryIdOf(pack)
      // Nothing happens for a template that neither came from the gallery nor is known there as
      // the player's own.
      if (id !== undefined) void router.push(`/community/styles/${encodeURIComponent(id)}`)
    },
    /** Returns whether the template was created. */
    async create(templateId: string, name: string) {
      // Nothing is written yet for an empty template. The name travels to the editor in the query,
      // and `run` is not involved, so this works even while another action is busy.
      if (templateId === BLANK) {
        void edit(NEW_ID, { name })
        return true
      }
      const made = await run(() => mutate((packs) => packs.createFromTemplate(templateId, name)))
      if (!made) return false
      productEvents.stylePackCreated('template')
      toast.showSuccess(word('created', { name: made.summary.name }))
      void edit(made.summary.id)
      return true
    },
    async importFile() {
      const made = await run(() => mutate((packs) => packs.importPackFile()))
      if (!made) return
      productEvents.stylePackCreated('import')
      toast.showSuccess(word('imported', { name: made.summary.name }))
    },
    async rename({ id }: StylePackSummary, name: string) {
      // The problem is also the key of its text, so a new kind of problem needs a toast text of
      // the same name.
      const problem = packNameProblem(name)
      if (problem) toast.showError(word(problem))
      else await run(() => mutate((packs) => packs.renamePack(id, name)))
    },
    async duplicate({ id }: StylePackSummary) {
      const made = await run(() => mutate((packs) => packs.duplicate(id)))
      if (!made) return
      productEvents.stylePackCreated('duplicate')
      toast.showSuccess(word('duplicated', { name: made.summary.name }))
    },
    async exportFile({ id }: StylePackSummary) {
      const made = await run(() => exportFile(id))
      if (made) toast.showSuccess(word('exported', { file: made.file }))
    },
    async remove(pack: StylePackSummary) {
      // `run` gives undefined after a failure and has then already told the player, so a deletion
      // is confirmed only if it happened.
      if (await run(() => removeEverywhere(pack))) toast.showSuccess(word('deleted', { name: pack.name }))
    },
  })
}
