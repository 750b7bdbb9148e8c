import { computed, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { httpStatusOf, isRateLimited } from '../../../../core/service/http.ts'
import { logged } from '../../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../../core/toast/use-kestova-toast.ts'
import { type GameClaim, useGameClaimsApi } from '../../../../domain/account/game-claims-api.ts'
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

  const claims = ref<readonly GameClaim[]>([])
  const status = ref<'loading' | 'error' | 'done'>('loading')
  async function load() {
    status.value = 'loading'
    try {
      claims.value = await logged(api.listMyClaims(), 'Error loading game claims:')
      status.value = 'done'
    } catch {
      status.value = 'error'
    }
  }
  void load()

  const game = shallowRef<Game>()
  const fields = reactive(newFields())
  const isSending = ref(false)
  const canSend = computed(() => Boolean(game.value) && isProof(fields.proofUrl) && status.value !== 'loading')

  async function submit() {
    if (!game.value || !canSend.value || isSending.value) return
    isSending.value = true
    const [contactEmail, message] = [fields.contactEmail.trim(), fields.message.trim()]
    try {
      const claim = await api.submitClaim({
        externalGameId: game.value.externalGameId,
        proofUrl: fields.proofUrl.trim(),
        ...(contactEmail && { contactEmail }),
        ...(message && { message }),
      })
      claims.value = [claim, ...claims.value]
      game.value = undefined
      Object.assign(fields, newFields())
      toast.showSuccess(word('submitted'))
    } catch (error) {
      const key = failureKeys[httpStatusOf(error) ?? 0] ?? 'submitError'
      toast.showError(isRateLimited(error) ? t('toast.tooManyRequests') : word(key))
      if (key === 'conflict') void load() // an earlier try may have arrived though no answer came
    } finally {
      isSending.value = false
    }
  }

  return reactive({
    claims,
    status,
    load,
    game,
    fields,
    isSending,
    canSend,
    submit,
    hasWrongProof: computed(() => fields.proofUrl !== '' && !isProof(fields.proofUrl)),
  })
}
export type GameClaims = ReturnType<typeof useGameClaims>
