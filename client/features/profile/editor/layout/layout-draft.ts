/*
 * Holds two arrangements of a profile, the edited `draft` and the last known `saved` one, and
 * derives the changes by comparing them. `begin` fills both and must come first, because `save`
 * does nothing without a user id. Edits replace parts of `draft`; `save` sends the differing parts
 * one after another and copies each into `saved`, while `follow` merges a newer profile into the
 * edits. Whether an account's box is hidden travels apart from the other box data, through the
 * account's own settings.
 */
import { defineStore } from 'pinia'
import { computed, reactive, ref } from 'vue'
import { setAccountVisible } from '../../../../domain/profiles/accounts-api.ts'
import type { IntegrationKey } from '../../../../domain/profiles/integration-data.ts'
import { profileLayoutApi } from '../../../../domain/profiles/layout-api.ts'
import type { Profile, SharedBlockLayout, WidgetLayout } from '../../../../domain/profiles/profile.ts'
import { isBlockHidden, orderedBlocks, type SharedBlockKey } from '../../../../domain/profiles/shared-blocks.ts'
import type { GridStyle } from '../../../../domain/profiles/theme/theme.ts'
import { profileThemeApi } from '../../../../domain/profiles/theme/themes-api.ts'
import {
  gridStyleOf,
  hasLinkedProfile,
  integrationShowing,
  sortWidgetKeys,
  WIDGET_KEYS,
  widgetDefinition,
  type WidgetKey,
  widgetOfIntegration,
  type WidgetSize,
} from '../../../../domain/profiles/widgets.ts'

export interface BoxRow {
  readonly key: WidgetKey
  readonly size: WidgetSize
  readonly hidden: boolean
}
export interface BlockRow {
  readonly key: SharedBlockKey
  readonly hidden: boolean
}

interface Arrangement {
  readonly boxes: readonly BoxRow[]
  readonly shared: readonly BlockRow[]
  readonly gridStyle: GridStyle
}

function boxesOf(profile: Profile): readonly BoxRow[] {
  const layouts = profile.profileWidgetLayouts ?? []
  return sortWidgetKeys(WIDGET_KEYS, layouts).map((key) => {
    const layout = layouts.find(({ widgetKey }) => widgetKey === key)
    const account = integrationShowing(key)
    // A linked account without data is taken as hidden. The layout's own `hidden` is ignored for
    // account boxes, and an account that isn't linked doesn't count as hidden.
    const isHiddenAccount =
      account && hasLinkedProfile(profile, account) && profile.integrationData?.[account] === undefined
    return {
      key,
      size: layout?.size ?? widgetDefinition(key).defaultSize,
      hidden: account ? Boolean(isHiddenAccount) : (layout?.hidden ?? false),
    }
  })
}

const arrangementOf = (profile: Profile): Arrangement => ({
  boxes: boxesOf(profile),
  shared: orderedBlocks(profile.sharedBlockLayouts).map((key) => ({
    key,
    hidden: isBlockHidden(profile.sharedBlockLayouts, key),
  })),
  gridStyle: gridStyleOf(profile),
})

/** Leaves out whether the boxes of linked accounts are shown, because that is stored in the accounts' settings. */
const boxRecords = (boxes: readonly BoxRow[]): readonly WidgetLayout[] =>
  boxes.map(({ key, size, hidden }, displayOrder) => ({
    widgetKey: key,
    displayOrder,
    size,
    hidden: integrationShowing(key) === undefined && hidden,
  }))

/**
 * The index becomes `displayOrder`, from 0, so moving one row also changes the records of those it
 * passes.
 */
const blockRecords = (blocks: readonly BlockRow[]): readonly SharedBlockLayout[] =>
  blocks.map(({ key, hidden }, displayOrder) => ({ widgetKey: key, displayOrder, hidden }))

/**
 * The order matters, both of list entries and of object fields, so the two sides must be built in
 * the same way.
 */
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Moves a row up (-1) or down (1), unless it is at the end. */
function moved<Row extends { readonly key: string }>(rows: readonly Row[], key: string, step: number): readonly Row[] {
  const from = rows.findIndex((row) => row.key === key)
  const to = from + step
  if (from < 0 || to < 0 || to >= rows.length) return rows
  // With rows a, b, c, moving a by 1 gives from 0 and to 1: taking it out leaves b, c, and
  // inserting at 1 gives b, a, c.
  return rows.toSpliced(from, 1).toSpliced(to, 0, ...rows.slice(from, from + 1))
}

/** Sorts the rows: the named ones first, in the given order. */
function ordered<Row extends { readonly key: string }>(rows: readonly Row[], keys: readonly string[]): readonly Row[] {
  // Unknown keys are skipped. Rows a, b, c with the keys c, x become c, a, b.
  const named = keys.flatMap((key) => rows.find((row) => row.key === key) ?? [])
  return [...named, ...rows.filter((row) => !named.includes(row))]
}

const hiddenIn = (boxes: readonly Pick<BoxRow, 'key' | 'hidden'>[], key: WidgetKey) =>
  boxes.find((box) => box.key === key)?.hidden

const EMPTY: Arrangement = { boxes: [], shared: [], gridStyle: 'BENTO' }

/** The arrangement of a profile while it is being edited. */
export const useLayoutDraft = defineStore('profile-layout-draft', () => {
  const userId = ref<string>()
  // After `begin`, both share the same lists. Edits must therefore replace a list and never change
  // it in place, or `saved` would change with it.
  const draft = reactive({ ...EMPTY }) as { -readonly [Key in keyof Arrangement]: Arrangement[Key] }
  const saved = reactive({ ...EMPTY }) as typeof draft

  // Counts as one change, however many boxes were moved, resized or hidden. `boxRecords` masks
  // account visibility, which is counted per account below.
  const isArranged = computed(() => !isSame(boxRecords(draft.boxes), boxRecords(saved.boxes)))
  const isSharedChanged = computed(() => !isSame(draft.shared, saved.shared))
  const isGridChanged = computed(() => draft.gridStyle !== saved.gridStyle)
  /** The linked accounts whose visibility has changed. */
  const shownOrHidden = computed(() =>
    draft.boxes.flatMap(({ key, hidden }) => {
      const account = integrationShowing(key)
      return account && hiddenIn(saved.boxes, key) !== hidden ? { key, account, hidden } : []
    }),
  )

  function updateBox(key: WidgetKey, change: Partial<Omit<BoxRow, 'key'>>) {
    draft.boxes = draft.boxes.map((box) => (box.key === key ? { ...box, ...change } : box))
  }

  const changes = computed(
    () =>
      Number(isArranged.value) +
      shownOrHidden.value.length +
      Number(isGridChanged.value) +
      Number(isSharedChanged.value),
  )

  return {
    boxes: computed(() => draft.boxes),
    shared: computed(() => draft.shared),
    gridStyle: computed({ get: () => draft.gridStyle, set: (style) => (draft.gridStyle = style) }),
    begin(profile: Profile) {
      userId.value = profile.userId
      Object.assign(saved, arrangementOf(profile))
      Object.assign(draft, saved)
    },
    /** Leaves out the boxes of accounts that were unlinked meanwhile. */
    follow(profile: Profile) {
      const now = arrangementOf(profile)
      // Must be read before `saved` is replaced, since a choice is recognised by its difference
      // from the old state.
      const chosen = shownOrHidden.value.filter(({ account }) => hasLinkedProfile(profile, account))
      // The first match wins: the user's own choice, then the value of the new profile. If Twitch
      // was switched to shown and the new profile still has it hidden, it stays shown.
      const isHidden = ({ key, hidden }: BoxRow) =>
        integrationShowing(key) ? (hiddenIn([...chosen, ...now.boxes], key) ?? hidden) : hidden
      const boxes = isArranged.value ? draft.boxes : now.boxes
      Object.assign(draft, {
        boxes: boxes.map((box) => ({ ...box, hidden: isHidden(box) })),
        shared: isSharedChanged.value ? draft.shared : now.shared,
        gridStyle: isGridChanged.value ? draft.gridStyle : now.gridStyle,
      })
      // Comes last, because the change flags above compare the draft with the old `saved`.
      Object.assign(saved, now)
    },
    discard: () => void Object.assign(draft, saved),
    written: (): Arrangement => ({ ...draft }),
    // `saved` stays as it is, so the resumed values count as changes wherever they differ from it.
    resume: (written: Arrangement) => void Object.assign(draft, written),
    changeCount: () => changes.value,
    preview(profile: Profile): Profile {
      // Returns the same object, so a caller can tell by identity that nothing differs.
      if (changes.value === 0) return profile
      // Accounts are hidden by leaving out their data, the same sign that `boxesOf` reads.
      const hidden = new Set(draft.boxes.flatMap((box) => (box.hidden ? (integrationShowing(box.key) ?? []) : [])))
      const shownData = Object.entries(profile.integrationData ?? {}).filter(
        ([key]) => !hidden.has(key as IntegrationKey),
      )
      return {
        ...profile,
        profileWidgetLayouts: boxRecords(draft.boxes),
        sharedBlockLayouts: blockRecords(draft.shared),
        // Only set if the grid has changed: any theme would replace the usual look.
        ...(isGridChanged.value && { profileTheme: { ...profile.profileTheme, gridStyle: draft.gridStyle } }),
        ...(profile.integrationData && { integrationData: Object.fromEntries(shownData) }),
      }
    },
    /** Each successful step no longer counts as a change, so that a failed save can be continued. */
    async save() {
      const owner = userId.value
      if (!owner) return
      if (isArranged.value) {
        // Taken before the request, so that edits made while it runs still differ from `saved`
        // afterwards.
        const { boxes } = draft
        await profileLayoutApi.updateBoxes(owner, boxRecords(boxes))
        // The request didn't carry account visibility, so `saved` keeps its old value here. With
        // the draft's value, the loop below would find nothing to send.
        saved.boxes = boxes.map((box) =>
          integrationShowing(box.key) ? { ...box, hidden: hiddenIn(saved.boxes, box.key) ?? box.hidden } : box,
        )
      }
      // The loop keeps the list it started with, although each assignment to `saved.boxes` makes
      // the computed list be built anew.
      for (const { key, account, hidden } of shownOrHidden.value) {
        await setAccountVisible(owner, account, !hidden)
        saved.boxes = saved.boxes.map((box) => (box.key === key ? { ...box, hidden } : box))
      }
      if (isGridChanged.value) {
        const { gridStyle } = draft
        await profileThemeApi.update(owner, { gridStyle })
        saved.gridStyle = gridStyle
      }
      if (isSharedChanged.value) {
        const { shared } = draft
        await profileLayoutApi.updateSharedBlocks(owner, blockRecords(shared))
        saved.shared = shared
      }
    },
    updateBox,
    moveBox: (key: WidgetKey, step: number) => void (draft.boxes = moved(draft.boxes, key, step)),
    applyBoxOrder: (keys: readonly string[]) => void (draft.boxes = ordered(draft.boxes, keys)),
    moveShared: (key: SharedBlockKey, step: number) => void (draft.shared = moved(draft.shared, key, step)),
    applySharedOrder: (keys: readonly string[]) => void (draft.shared = ordered(draft.shared, keys)),
    setSharedHidden(key: SharedBlockKey, hidden: boolean) {
      draft.shared = draft.shared.map((block) => (block.key === key ? { ...block, hidden } : block))
    },
    isSharedHidden: (key: SharedBlockKey) => draft.shared.find((block) => block.key === key)?.hidden ?? false,
    /** Whether the account's box will be shown. The account's settings must be saved with this value. */
    isVisible(account: IntegrationKey) {
      // An account without a box, or whose box isn't in the draft, counts as visible. Before
      // `begin` the draft has no boxes, so the result is true.
      const key = widgetOfIntegration(account)
      return !(key && hiddenIn(draft.boxes, key))
    },
  }
})
