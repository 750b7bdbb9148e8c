/*
 * Holds the form with which a player claims a game, and the list of claims already made. The
 * form's state lives in a remembered draft, and `game` and `fields` are refs into it, so edits in
 * the form reach the draft directly. `submit` sends the claim; if the answer is lost, `findSent`
 * compares a fresh list with the loaded one to learn whether the claim was stored. Success empties
 * the form, while a failure leaves it for another try.
 */
import { computed, reactive, ref, toRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useUnsaved } from '../../../../core/navigation/draft-guard.ts'
import { httpStatusOf, isRateLimited } from '../../../../core/service/http.ts'
import { readResult, unlessDone } from '../../../../core/service/quiet.ts'
import { useRead } from '../../../../core/service/use-read.ts'
import { createMemory } from '../../../../core/session/memory.ts'
import { useKestovaToast } from '../../../../core/toast/use-kestova-toast.ts'
import { useGameClaimsApi } from '../../../../domain/account/game-claims-api.ts'
import type { Game } from '../../../../domain/games/game.ts'

const WEB_PAGE = /^https?:\/\/[^\s/@]+\.\S+$/i
const isProof = (text: string) => WEB_PAGE.test(text.trim())

/**
 * Other statuses get the general message, as do errors without a status, which are looked up as 0.
 */
const failureKeys: Readonly<Record<number, string>> = { 409: 'conflict', 400: 'invalid' }

const newFields = () => ({ proofUrl: '', contactEmail: '', message: '' })
/** Keeps an unfinished claim while the settings are closed. */
const drafts = createMemory('game claims', {
  start: () => ({ game: undefined as Game | undefined, fields: newFields() }),
  // A chosen game alone isn't worth keeping; at least one field must have text. The fields are
  // copied, so later edits don't change what was kept.
  keeps: ({ game, fields }) => (Object.values(fields).some(Boolean) ? { game, fields: { ...fields } } : undefined),
})

/** The player's claims to games, and the form for a new one. */
export function useGameClaims() {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.dashboard.account.gameClaims.${key}`)
  const toast = useKestovaToast()
  const api = useGameClaimsApi()

  /** Newest first. */
  const claims = useRead(() => readResult(api.listMyClaims(), 'Error loading game claims:'))

  const draft = drafts('new')
  useUnsaved(() => Object.values(draft.fields).some(Boolean))
  const isSending = ref(false)
  // Waits for the list, because `findSent` needs the claims known before sending.
  const canSend = computed(() => Boolean(draft.game) && isProof(draft.fields.proofUrl) && claims.status !== 'loading')

  /** A claim to this game that isn't in the list yet. It exists if the claim was stored, but the answer was lost. */
  async function findSent(gameName: string) {
    // If the list was never loaded, a new claim can't be told from an old one. Nothing is
    // requested or found then, and the failure stands.
    const known = claims.data?.map(({ claimId }) => claimId)
    const all = known && (await api.listMyClaims())
    return all?.find(({ claimId, game }) => game.name === gameName && !known?.includes(claimId))
  }

  async function submit() {
    if (!draft.game || !canSend.value || isSending.value) return
    const { externalGameId, name } = draft.game
    isSending.value = true
    // Optional fields that are empty after trimming are left out of the claim, because spreading
    // an empty string adds no keys.
    const [contactEmail, message] = [draft.fields.contactEmail.trim(), draft.fields.message.trim()]
    try {
      const claim = {
        externalGameId,
        proofUrl: draft.fields.proofUrl.trim(),
        ...(contactEmail && { contactEmail }),
        ...(message && { message }),
      }
      await unlessDone(api.submitClaim(claim), () => findSent(name))
      draft.game = undefined
      draft.fields = newFields()
      toast.showSuccess(word('submitted'))
    } catch (error) {
      const key = failureKeys[httpStatusOf(error) ?? 0] ?? 'submitError'
      toast.showError(isRateLimited(error) ? t('toast.tooManyRequests') : word(key))
    } finally {
      isSending.value = false
      // Also after a failure, since the claim may have been stored or the loaded list may be out
      // of date.
      void claims.refresh()
    }
  }

  return reactive({
    claims,
    game: toRef(draft, 'game'),
    fields: toRef(draft, 'fields'),
    isSending,
    canSend,
    submit,
    hasWrongProof: computed(() => draft.fields.proofUrl !== '' && !isProof(draft.fields.proofUrl)),
  })
}
export type GameClaims = ReturnType<typeof useGameClaims>
