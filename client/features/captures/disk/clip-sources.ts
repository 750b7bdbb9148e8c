/*
 * Keeps the lists of folders that the player has added, for clips in general and for Discord, and
 * decides when the onboarding dialog is open. Changes go to the host through the local captures,
 * and the folder lists are then read again. The dialog opens either because the greeting is due
 * and has its turn, or because it was asked for, and closing it clears both reasons.
 */
import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibrarySummary } from '../../../../shared/records/library.ts'
import { useGreeting } from '../../../core/greetings/greetings.ts'
import { replaysOneTimePrompts } from '../../../core/one-time-prompts.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Viewer } from '../editing/viewer.ts'
import type { LocalCaptures } from './local-captures.ts'

const DISCORD = 'discord'

/**
 * Several sources can name the same folder, which counts once. Without a summary the list is
 * empty.
 */
const foldersOf = (summary: LibrarySummary | undefined) => [
  ...new Set(summary?.sources.flatMap(({ folders }) => folders)),
]

/** The folders from which the library lists clips, and the first question about them. */
export function useClipSources(local: LocalCaptures, viewer: Viewer) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const isOnboardingDue = ref(false)
  const isOnboardingWanted = ref(false)
  // The question isn't due while the viewer shows an item.
  const isFirstQuestionsTurn = useGreeting('first-question', () => isOnboardingDue.value && !viewer.item.value)
  const isOnboardingOpen = computed(() => isOnboardingWanted.value || isFirstQuestionsTurn.value)
  const areFoldersOpen = ref(false)
  const clipFolders = shallowRef<readonly string[]>([])
  const discordFolders = shallowRef<readonly string[]>([])
  let replays = replaysOneTimePrompts()
  let isReplay = false

  // What the library found by itself: with sources in A, B and C, of which the player added B,
  // this gives A and C.
  const detected = computed(() => {
    const ownFolders = new Set([...clipFolders.value, ...discordFolders.value])
    return foldersOf(local.summary.value).filter((folder) => !ownFolders.has(folder))
  })

  async function readFolders() {
    const [clips, discord] = await Promise.all([local.getClipFolders(), local.getClipFolders(DISCORD)])
    clipFolders.value = clips
    discordFolders.value = discord
  }

  const tellFound = ({ totalClips: count }: LibrarySummary) =>
    toast.showSuccess(t('pages.captures.foundClips', { count }, count))

  /**
   * The host also answers if the player has cancelled the dialog, so the result is only shown if there is a new folder.
   */
  async function addFolder(kind?: string) {
    const before = foldersOf(local.summary.value).length
    const summary = await local.locateClipsFolder(kind)
    // With three folders before and three after, nothing was added and no message appears.
    if (!summary || foldersOf(summary).length <= before) return
    await readFolders()
    tellFound(summary)
  }

  async function removeFolder(folder: string, kind?: string) {
    await local.removeClipFolder(folder, kind)
    await readFolders()
  }

  function closeOnboarding() {
    isOnboardingDue.value = false
    isOnboardingWanted.value = false
    isReplay = false
  }

  return {
    isOnboardingOpen,
    areFoldersOpen,
    clipFolders,
    discordFolders,
    detected,
    addFolder: () => addFolder(),
    addDiscordFolder: () => addFolder(DISCORD),
    removeFolder: (folder: string) => removeFolder(folder),
    removeDiscordFolder: (folder: string) => removeFolder(folder, DISCORD),
    async openFolders() {
      // Read first, so that the dialog doesn't open with old lists.
      await readFolders()
      areFoldersOpen.value = true
    },

    openOnboarding() {
      isOnboardingWanted.value = true
    },
    /** Call it when the player opens the clips. Asks the first question, once. */
    greet() {
      // A replay shows the question to a player who has already answered it, at the first greeting
      // only.
      isReplay = replays && local.consent.value !== 'undecided'
      replays = false
      isOnboardingDue.value = isReplay || local.consent.value === 'undecided'
    },
    async importDetected() {
      const summary = await local.enableClips()
      closeOnboarding()
      if (summary) tellFound(summary)
    },
    async importFolder() {
      await addFolder()
      // If the player cancelled the folder dialog and consent isn't enabled, the question stays
      // open.
      if (local.consent.value === 'enabled') closeOnboarding()
    },
    skipOnboarding() {
      // Read before closing, which resets the flag. Skipping a replay must not overwrite the
      // earlier answer with a refusal.
      const isAnswer = !isReplay
      closeOnboarding()
      if (isAnswer) void local.declineClips().catch(() => {})
    },
  }
}
