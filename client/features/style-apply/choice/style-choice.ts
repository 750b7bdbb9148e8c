import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { computedAsync, watchDebounced } from '@vueuse/core'
import type { StyleRequest } from '../../../../shared/bridge/overlays.ts'
import type { StylePackSummary } from '../../../../shared/bridge/style-packs.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { packOptions, useInstalledStylePacks } from '../../../domain/style-packs/installed-packs.ts'
import { firstUsablePack, useStylePackProblems } from '../../../domain/style-packs/pack-problems.ts'
import { readPack } from '../../../domain/style-packs/read-pack.ts'

/** The template and the texts to apply to a clip. */
export type ChosenStyle = Omit<StyleRequest, 'clipId'>

/** The available templates, and the problems that some of them have. */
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

/** The player's name, for texts that contain it. */
export const playerHandle = () => useAuthenticationStore().currentUser?.displayName ?? ''

/** Texts by the ids of a template's elements. Has no prototype, because an id may be "constructor". */
export const noTexts = (): Record<string, string> => Object.create(null) as Record<string, string>

/** The chosen template, for one clip or several, with the texts that the player writes for it. */
export function useStyleChoice() {
  const offer = usePackOffer()
  const packId = ref('')
  /** The texts by template and element, so that they are kept when the player tries another template. */
  const texts = ref(new Map<string, Record<string, string>>())
  const pack = computed(() => offer.packs.value.find(({ id }) => id === packId.value))
  const perVideoText = computed(() => texts.value.get(packId.value) ?? noTexts())

  return {
    ...offer,
    packId,
    pack,
    /** The template's content; undefined if it can't be read. */
    template: computedAsync(() => pack.value && readPack(pack.value).catch(() => undefined)),
    perVideoText,
    /** The ids of the texts that aren't empty. The template only draws these. */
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

/** Plans again when another template is chosen, and when one of its texts becomes empty or is filled. */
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
