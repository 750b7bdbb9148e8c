/*
 * Keeps a row with a template and texts for each section of a recording, and turns the rows whose
 * template is usable into styles. `rows` is the shared state: `common` reads or sets the template
 * of all rows, and `styled` follows their changes. `start` loads the templates and fills in the
 * first choice.
 */
import { computed, ref } from 'vue'
import type { IndexedSection } from '../../editor/index.ts'
import { type ChosenStyle, noTexts, playerHandle, usePackOffer } from '../choice/style-choice.ts'

export interface StyledSection {
  section: IndexedSection
  style: ChosenStyle
}

/** The values for no template and for several different ones. No template has such an id. */
export const LEAVE_OUT = ''
export const MIXED = '*'

/** The chosen template for each section of a recording. */
export function useSectionStyles(sections: readonly IndexedSection[]) {
  const offer = usePackOffer()
  const { packs, problems } = offer
  const rows = ref(sections.map((section) => ({ section, packId: LEAVE_OUT, texts: noTexts() })))
  // LEAVE_OUT is no template's id, so rows that hold it fail here and drop out of `styled`.
  const isUsable = (packId: string) => packs.value.some(({ id }) => id === packId) && !problems.value.has(packId)

  function setAll(packId: string) {
    for (const row of rows.value) row.packId = packId
  }

  return {
    ...offer,
    rows,
    /** The template that all rows have in common. */
    common: computed({
      get() {
        // With 'framed' and '' in the rows, `others` holds one value and the result is MIXED;
        // without rows, `first` falls back to LEAVE_OUT.
        const [first = LEAVE_OUT, ...others] = new Set(rows.value.map(({ packId }) => packId))
        return others.length === 0 ? first : MIXED
      },
      set: setAll,
    }),
    fieldsOf: (packId: string) => packs.value.find(({ id }) => id === packId)?.perVideoTexts ?? [],
    styled: computed(() =>
      rows.value
        .filter(({ packId }) => isUsable(packId))
        .map(({ section, packId, texts }): StyledSection => ({
          section,
          style: { packId, handle: playerHandle(), perVideoText: { ...texts } },
        })),
    ),
    // All rows get the first template before the check; those whose template then has a problem
    // move to the first usable one.
    async start() {
      await offer.load()
      setAll(packs.value[0]?.id ?? LEAVE_OUT)
      await offer.check()
      for (const row of rows.value) if (problems.value.has(row.packId)) row.packId = offer.firstUsable()
    },
  }
}
