import { computed, reactive, ref, type Ref, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { normalizeReferralCode, readReferral } from '../../../core/analytics/referral.ts'
import { lookupCode, type SignupCode } from '../../../core/analytics/signup-codes.ts'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'

export const MAX_CODE_LENGTH = 20

type Problem = 'format' | 'unknown' | 'failed'

/** The code that belongs to the link by which the player came here. */
async function findLinked(): Promise<SignupCode | undefined> {
  const { code, isTyped, profile } = readReferral() ?? {}
  if (isTyped) return undefined
  return code || profile ? lookupCode({ ...(code && { code }), ...(profile && { profile }) }) : undefined
}

/** The code of the player who invited the new one, from the link or typed. */
export function useReferral(text: Ref<string>) {
  const { t } = useI18n()
  const applied = shallowRef<SignupCode>()
  const problem = ref<Problem>()
  const isChecking = ref(false)
  /** If there is no link, or it can't be looked up, the player can type a code. */
  const link = useRead(() => settled(findLinked()))
  const locked = computed(() => link.data)

  watch(text, () => (problem.value = undefined))

  async function apply(): Promise<boolean> {
    if (isChecking.value || applied.value) return applied.value !== undefined
    const code = normalizeReferralCode(text.value)
    if (!code) {
      problem.value = 'format'
      return false
    }
    problem.value = undefined
    isChecking.value = true
    try {
      applied.value = await lookupCode({ code })
      if (applied.value) text.value = applied.value.code
      else problem.value = 'unknown'
    } catch {
      problem.value = 'failed'
    } finally {
      isChecking.value = false
    }
    return applied.value !== undefined
  }

  return reactive({
    text,
    locked,
    applied,
    problem,
    isResolving: computed(() => link.status === 'loading'),
    isChecking,
    apply,
    holderOf({ holderDisplayName }: SignupCode) {
      const word = `pages.userCreate.steps.referral.holder${holderDisplayName ? '' : 'less'}`
      return t(word, { name: `@${holderDisplayName}` })
    },
    remove() {
      applied.value = undefined
      text.value = ''
    },
    /** Looks up a code that was typed but not confirmed. */
    async confirm() {
      if (locked.value || !text.value.trim()) return undefined
      return (await apply()) ? applied.value?.code : ('refused' as const)
    },
  })
}
