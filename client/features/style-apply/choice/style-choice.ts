import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { computedAsync, watchDebounced } from '@vueuse/core'
import type { StyleRequest } from '../../../../shared/bridge/overlays.ts'
import type { StylePackSummary } from '../../../../shared/bridge/style-packs.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { packOptions, useInstalledStylePacks } from '../../../domain/style-packs/installed-packs.ts'
import { firstUsablePack, useStylePackProblems } from '../../../domain/style-packs/pack-problems.ts'
import { readPack } from '../../../domain/style-packs/read-pack.ts'

/** How a clip is to be dressed. */
export type ChosenStyle = Omit<StyleRequest, 'clipId'>

/** The templates on offer, and what is wrong with some of them. */
export function usePackOffer() {
  const installed = useInstalledStylePacks()
  const { problems, checking, check } = useStylePackProblems()
  const packs = shallowRef<readonly StylePackSummary[]>([])

  return {
    packs,
    problems,
    checking,
    loading: installed.loading,
    failed: installed.failed,
    areAllBroken: computed(() => packs.value.length > 0 && packs.value.every(({ id }) => problems.value.has(id))),
    firstUsable: () => firstUsablePack(packs.value, problems.value),
    async load() {
      await installed.refresh()
      packs.value = packOptions([...installed.templates.value, ...installed.ownPacks.value])
    },
    check: () => check(packs.value),
  }
}

/** The player's name, for texts that show it. */
export const playerHandle = () => useAuthenticationStore().currentUser?.displayName ?? ''

/** Texts by the ids of a template's elements. Has no prototype, because an id may be "constructor". */
export const noTexts = (): Record<string, string> => Object.create(null) as Record<string, string>

/** One template for one clip or for many, with the texts that it leaves to the player. */
export function useStyleChoice() {
  const offer = usePackOffer()
  const packId = ref('')
  /** By template and element, so that what was typed is there again when the player comes back to a template. */
  const texts = ref(new Map<string, Record<string, string>>())
  const pack = computed(() => offer.packs.value.find(({ id }) => id === packId.value))
  const perVideoText = computed(() => texts.value.get(packId.value) ?? noTexts())

  return {
    ...offer,
    packId,
    pack,
    /** What is within it; nothing where it cannot be read. */
    template: computedAsync(() => pack.value && readPack(pack.value).catch(() => undefined)),
    perVideoText,
    /** The texts that are not empty: a template draws no others. */
    filled: computed(() =>
      (pack.value?.perVideoTexts ?? []).flatMap(({ id }) => (perVideoText.value[id]?.trim() ? id : [])).join(),
    ),
    isUsable: computed(() => pack.value !== undefined && !offer.problems.value.has(packId.value)),
    write(elementId: string, text: string) {
      texts.value.set(packId.value, Object.assign(noTexts(), perVideoText.value, { [elementId]: text }))
    },
    async chooseUsable() {
      packId.value = offer.packs.value[0]?.id ?? ''
      await offer.check()
      if (offer.problems.value.has(packId.value)) packId.value = offer.firstUsable()
    },
    style: (): ChosenStyle => ({
      packId: packId.value,
      handle: playerHandle(),
      perVideoText: { ...perVideoText.value },
    }),
  }
}
export type StyleChoice = ReturnType<typeof useStyleChoice>

const TYPING_MS = 400

/** Works out anew what a template does when another is chosen, and when one of its texts comes or goes. */
export function usePlanning({ packId, filled }: StyleChoice, plan: (isLatest: () => boolean) => Promise<void>) {
  const isPlanning = ref(false)
  const plannedFor = ref('')
  const isStale = computed(() => filled.value !== plannedFor.value)
  let turn = 0

  async function run() {
    const own = ++turn
    plannedFor.value = filled.value
    isPlanning.value = true
    await plan(() => own === turn)
    if (own === turn) isPlanning.value = false
  }
  watch(packId, run)
  watchDebounced(filled, () => isStale.value && run(), { debounce: TYPING_MS })
  onScopeDispose(() => turn++)

  return { isPlanning, isSettled: computed(() => !isPlanning.value && !isStale.value), run }
}
