/*
 * Keeps the list of the player's fonts in step with the host and with the faces that the page has
 * loaded. A change of account loads both; `upload` and `remove` ask the host first and load both
 * again only if it agreed. These two share one busy state, so neither starts while the other runs,
 * and one `problem`. The refs belong to each call of `useUserFonts`, while the loaded faces are
 * shared by the whole page.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { FontUploadProblem, UserFont } from '../../../shared/bridge/captions.ts'
import { getBridge } from '../../core/build.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { isUserFontLoaded, loadCaptionFontFaces } from './caption-font-faces.ts'

const PROBLEM_TEXTS: Readonly<Partial<Record<FontUploadProblem, string>>> = {
  'signed-out': 'signedOut',
  offline: 'offline',
  limit: 'limit',
  'too-large': 'tooLarge',
  unreadable: 'unreadable',
  'bad-name': 'badName',
  'not-a-font-file': 'notAFontFile',
  'rate-limited': 'rateLimited',
}

/**
 * "too-large" gives "uploadFontErrors.tooLarge"; a reason without an entry, such as "failed",
 * gives the general "uploadFontFailed".
 */
const textOf = (reason: FontUploadProblem) => {
  const name = PROBLEM_TEXTS[reason]
  return name ? `uploadFontErrors.${name}` : 'uploadFontFailed'
}

/** The player's own fonts, as the machine keeps them. */
export function useUserFonts() {
  const bridge = getBridge()?.captions
  const session = useAuthenticationStore()
  const fonts = shallowRef<readonly UserFont[]>([])
  /** False until the host has listed them. */
  const isListed = ref(false)
  const families = computed(() => [...new Set(fonts.value.map(({ familyName }) => familyName))])
  const isUploading = ref(false)
  const removingId = ref<string>()
  const isBusy = computed(() => isUploading.value || removingId.value !== undefined)
  /** What went wrong last: the name of its text. */
  const problem = ref<string>()

  async function load() {
    // Without a bridge, or when listing fails, the fonts known so far stay. They count as listed
    // even then, so nobody waits forever.
    fonts.value = (await bridge?.listFonts().catch(() => undefined)) ?? fonts.value
    isListed.value = true
  }
  // Without `refresh`, `loadCaptionFontFaces` would answer with its earlier load and the change
  // would not show.
  const showChange = () => Promise.all([load(), loadCaptionFontFaces(undefined, { refresh: true })])

  /** Answers whether it was kept. */
  async function upload(file: File): Promise<boolean> {
    // A refused call leaves `problem` as it was, so false can come without a new text.
    if (!bridge || isBusy.value) return false
    isUploading.value = true
    problem.value = undefined
    try {
      // Stands inside the `try` because reading the file can fail too, and `isUploading` must be
      // reset after that as well.
      const bytes = new Uint8Array(await file.arrayBuffer())
      const answer = await bridge.addFont({ bytes, filename: file.name, licensed: true })
      if (answer.ok) await showChange()
      else problem.value = textOf(answer.reason)
    } catch {
      problem.value = textOf('failed')
    }
    isUploading.value = false
    return problem.value === undefined
  }

  /** Answers whether it is gone. */
  async function remove({ id }: UserFont): Promise<boolean> {
    if (!bridge || isBusy.value) return false
    removingId.value = id
    problem.value = undefined
    const isRemoved = await bridge.removeFont(id).catch(() => false)
    if (isRemoved) await showChange()
    else problem.value = 'uploadFontErrors.removeFailed'
    removingId.value = undefined
    return isRemoved
  }

  async function loadForAccount() {
    await Promise.all([load(), loadCaptionFontFaces()])
    // The first load may be an older one that other callers share. If the host lists fonts 1 and 2
    // but only 1 has been loaded, the faces are loaded again; an empty list needs no second load.
    if (!fonts.value.every(({ id }) => isUserFontLoaded(id))) await loadCaptionFontFaces(undefined, { refresh: true })
  }
  watch(() => session.currentUser?.userId, loadForAccount, { immediate: true })
  return { fonts, isListed, families, isUploading, removingId, isBusy, problem, upload, remove }
}
export type UserFonts = ReturnType<typeof useUserFonts>
