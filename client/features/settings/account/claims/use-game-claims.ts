import { computed, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { httpStatusOf, isRateLimited } from '../../../../core/service/http.ts'
import { readResult } from '../../../../core/service/quiet.ts'
import { useRead } from '../../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../../core/toast/use-kestova-toast.ts'
import { useGameClaimsApi } from '../../../../domain/account/game-claims-api.ts'
import type { Game } from '../../../../domain/games/game.ts'

const WEB_PAGE = /^https?:\/\/[^\s/@]+\.\S+$/i
export const isProof = (text: string) => WEB_PAGE.test(text.trim())

const failureKeys: Readonly<Record<number, string>> = { 409: 'conflict', 400: 'invalid' }

const newFields = () => ({ proofUrl: '', contactEmail: '', message: '' })

/** The games that a player says are theirs, and a new claim. */
export function useGameClaims() {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.dashboard.account.gameClaims.${key}`)
  const toast = useKestovaToast()
  const api = useGameClaimsApi()

  /** The newest first. */
  const claims = useRead(() => readResult(api.listMyClaims(), 'Error loading game claims:'))

  const game = shallowRef<Game>()
  const fields = reactive(newFields())
  const isSending = ref(false)
  const canSend = computed(() => Boolean(game.value) && isProof(fields.proofUrl) && claims.status !== 'loading')

  async function submit() {
    if (!game.value || !canSend.value || isSending.value) return
    isSending.value = true
    const [contactEmail, message] = [fields.contactEmail.trim(), fields.message.trim()]
    try {
      await api.submitClaim({
        externalGameId: game.value.externalGameId,
        proofUrl: fields.proofUrl.trim(),
        ...(contactEmail && { contactEmail }),
        ...(message && { message }),
      })
      game.value = undefined
      Object.assign(fields, newFields())
      toast.showSuccess(word('submitted'))
    } catch (error) {
      const key = failureKeys[httpStatusOf(error) ?? 0] ?? 'submitError'
      toast.showError(isRateLimited(error) ? t('toast.tooManyRequests') : word(key))
    } finally {
      isSending.value = false
      void claims.refresh() // a claim may have arrived though no answer came
    }
  }

  return reactive({
    claims,
    game,
    fields,
    isSending,
    canSend,
    submit,
    hasWrongProof: computed(() => fields.proofUrl !== '' && !isProof(fields.proofUrl)),
  })
}
export type GameClaims = ReturnType<typeof useGameClaims>
