import { computed, reactive, ref, shallowRef } from 'vue'
import { retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { createTurns } from '../../../core/service/turns.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useActivitiesApi } from '../../../domain/activities/activities-api.ts'
import type { Activity } from '../../../domain/activities/activity.ts'
import { type Bracket, type BracketMatch, useBracketApi } from '../../../domain/activities/bracket.ts'
import { isFilled, keepMatches, readyMatchCount, slotsOf, undoesLaterResults, viewerPath } from './bracket-model.ts'
import { useBracketWords } from './use-bracket-words.ts'

/** A tournament as one viewer sees it, and as its host runs it. */
export function useBracket(idOrSlug: string) {
  const api = useBracketApi()
  const activities = useActivitiesApi()
  const session = useAuthenticationStore()
  const toast = useKestovaToast()
  const { word, matchLabel, nextRound } = useBracketWords()

  const status = ref<'loading' | 'error' | 'ready'>('loading')
  const activity = shallowRef<Activity>()
  const bracket = shallowRef<Bracket>()
  const pending = ref(0)

  const inTurn = createTurns()
  /** Every answer holds the whole bracket. */
  const show = (call: () => Promise<Bracket>) =>
    inTurn(async () => (bracket.value = keepMatches(bracket.value, await call())))

  async function load() {
    status.value = 'loading'
    try {
      const { id } = (activity.value = await activities.getActivity(idOrSlug))
      await show(() => api.getBracket(id))
      status.value = 'ready'
    } catch {
      status.value = 'error'
    }
  }
  void load()

  async function change(call: (activityId: string) => Promise<Bracket>, done: (changed: Bracket) => string) {
    const tournament = activity.value
    if (!tournament || !bracket.value?.viewerCanReportResults) return
    pending.value++
    try {
      toast.showSuccess(done(await show(() => retryOnceWhenLost(() => call(tournament.id)))))
    } catch {
      toast.showError(word('toast.failed'))
      // Results from another window may be the reason: without them, it would fail again and again.
      void show(() => api.getBracket(tournament.id)).catch(() => {})
    } finally {
      pending.value--
    }
  }

  function report(match: BracketMatch, winnerId: string) {
    const name = slotsOf(match).find((slot) => slot?.id === winnerId)?.user.displayName ?? ''
    return change(
      (id) => api.reportResult(id, match.id, winnerId),
      (changed) => {
        if (match.roundIndex === changed.roundCount - 1)
          return word('toast.wonTournament', { name, tournament: activity.value?.title })
        if (match.winnerParticipantId) return word('toast.changed', { name })
        return word('toast.advanced', { name, next: nextRound(changed, match) })
      },
    )
  }

  const resetAll = () =>
    change(
      (id) => api.resetBracket(id),
      (changed) => word('toast.reset', { count: readyMatchCount(changed) }),
    )

  /** What would wipe results is asked first. */
  const question = shallowRef<{ readonly about: 'reset' | 'correction'; deed(): Promise<void> }>()

  return reactive({
    status,
    activity,
    bracket,
    load,
    path: computed(() =>
      bracket.value ? viewerPath(bracket.value, session.currentUser?.userId) : { role: 'spectator' as const },
    ),
    isBusy: computed(() => pending.value > 0),

    /** The host says who won. */
    pick(match: BracketMatch, winnerId: string) {
      if (!bracket.value?.viewerCanReportResults || pending.value > 0) return
      if (!isFilled(match)) toast.showWarning(word('toast.bothSpots'))
      else if (match.winnerParticipantId === winnerId) return
      else if (undoesLaterResults(bracket.value, match))
        question.value = { about: 'correction', deed: () => report(match, winnerId) }
      else void report(match, winnerId)
    },
    setLive: (match: BracketMatch, isLive: boolean) =>
      change(
        (id) => api.setMatchLive(id, match.id, isLive),
        (changed) => word(isLive ? 'toast.wentLive' : 'toast.endedLive', { match: matchLabel(changed, match) }),
      ),
    reset() {
      question.value = { about: 'reset', deed: resetAll }
    },

    question,
    async confirm() {
      const asking = question.value
      if (pending.value > 0) return
      await asking?.deed()
      if (question.value === asking) question.value = undefined
    },
    forget: () => (question.value = undefined),
  })
}
export type BracketState = ReturnType<typeof useBracket>
