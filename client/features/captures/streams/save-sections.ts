/*
 * Turns the sections chosen in a recording into one joined clip or into separate clips, and tells
 * the player how many of the separate cuts succeeded.
 */
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { SectionsRequest } from '../../editor/index.ts'
import type { FileEdits } from '../editing/file-edits.ts'

/** Saves sections of a stream recording as clips. */
export function useSavedSections(edits: FileEdits) {
  const { t } = useI18n()
  const toast = useKestovaToast()

  return async function saveSections({ item, sections, joined }: SectionsRequest & { joined: boolean }) {
    const ranges = sections.map(({ startSec, endSec }) => ({ startSec, endSec }))
    const total = ranges.length
    if (total === 0) return
    if (joined) return void (await edits.joinSections(item, ranges))
    const clipIds = await edits.cutSections(item, ranges)
    if (!clipIds) return
    // Empty entries don't count. With two ids for three sections, `made` is 2 and `total` 3, so
    // the warning is shown.
    const made = clipIds.filter(Boolean).length
    if (made === total) toast.showSuccess(t('pages.captures.vod.cuts.saved', { count: made }, made))
    else toast.showWarning(t('pages.captures.vod.cuts.savedSome', { made, total }))
  }
}
