/*
 * Loads a tournament, keeps it current and sends the host's changes, all behind one reactive
 * object. Reads come from a timer, from roster notifications and after failed changes; changes go
 * through a queue, and each answer replaces the whole bracket. Both ways pass through keepMatches,
 * so unchanged matches keep their objects. The count of pending changes links them: while it is
 * above zero, the timer and the notifications don't refresh, and new picks are ignored. Resets,
 * and picks that would undo later results, first become a question to confirm.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { createQueue } from '../../../../shared/turns.ts'
import { useWhileVisible } from '../../../core/screen/while-visible.ts'
import { retryOnceWhenLost, settled, type NothingToShow } from '../../../core/service/quiet.ts'
import { useRead, type Read } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Activity } from '../../../domain/activities/activity.ts'
import { type Bracket, type BracketMatch, useBracketApi } from '../../../domain/activities/bracket.ts'
import { onStreamEvent } from '../../../domain/notifications/index.ts'
import { activityAt } from '../shared/activity-at.ts'
import { isFilled, keepMatches, readyMatchCount, slotsOf, undoesLaterResults, viewerPath } from './bracket-model.ts'
import { useBracketWords } from './use-bracket-words.ts'

/** How often spectators load new results. */
const FOLLOW_MS = 15_000

interface Tournament {
  readonly activity: Activity
  readonly bracket: Bracket
}

/** A tournament for its viewers and for its host. */
export function useBracket(idOrSlug: string) {
  const api = useBracketApi()
  const readActivity = activityAt(idOrSlug)
  const session = useAuthenticationStore()
  const toast = useKestovaToast()
  const { word, matchLabel, nextRound } = useBracketWords()

  const read: Read<Tournament, NothingToShow> = useRead(() => settled(readTournament()))
  async function readTournament(): Promise<Tournament> {
    const activity = await readActivity()
    const answer = await api.getBracket(activity.id)
    // The bracket is declared further down, which works because the awaits above let the setup
    // finish first. It is undefined on the first load, and then the answer is taken as it is.
    return { activity, bracket: keepMatches(bracket.value, answer) }
  }
  const bracket = computed(() => read.data?.bracket)
  // A read during a change could bring back the state from before it. Skipping it loses little,
  // since the change's own answer contains the whole tournament.
  const follow = () => pending.value === 0 && read.refresh()
  useWhileVisible(follow, FOLLOW_MS)
  // The host is told of each player who comes or goes.
  onScopeDispose(onStreamEvent('ACTIVITY_ROSTER_CHANGED', follow))

  const pending = ref(0)
  const inTurn = createQueue()
  /** Sends a change. Every answer contains the whole tournament. */
  const send = (call: (activityId: string) => Promise<Bracket>, { activity }: Tournament) =>
    inTurn(async () => {
      const answer = await retryOnceWhenLost(() => call(activity.id))
      // Compared with the bracket at the time of the answer, not of the call, as an earlier change
      // in the queue may have replaced it meanwhile.
      const changed = keepMatches(bracket.value, answer)
      read.put({ activity, bracket: changed })
      return changed
    })

  async function change(call: (activityId: string) => Promise<Bracket>, done: (changed: Bracket) => string) {
    if (!read.data?.bracket.viewerCanReportResults) return
    // A count and not a flag, because changes can overlap: setLive doesn't look at it, so two
    // calls make it 2, and it is zero again only after both have ended.
    pending.value++
    try {
      toast.showSuccess(done(await send(call, read.data)))
    } catch {
      // The refresh below is called directly, because follow would skip it while this change still
      // counts as pending.
      toast.showError(word('toast.failed'))
      // A result from another window may be the reason for the failure, so the bracket is read again.
      void read.refresh()
    } finally {
      pending.value--
    }
  }

  function report(match: BracketMatch, winnerId: string) {
    const name = slotsOf(match).find((slot) => slot?.id === winnerId)?.user.displayName ?? ''
    return change(
      (id) => api.reportResult(id, match.id, winnerId),
      (changed) => {
        // The final comes first, so a corrected final is also announced as a won tournament. With
        // four rounds, that is roundIndex 3.
        if (match.roundIndex === changed.roundCount - 1)
          return word('toast.wonTournament', { name, tournament: read.data?.activity.title })
        // The match is still the one from before the change, so a winner in it means that an
        // earlier result was corrected.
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

  /** The open question before an action that deletes results. */
  const question = shallowRef<{ readonly about: 'reset' | 'correction'; deed(): Promise<void> }>()

  return reactive({
    hasFailed: computed(() => !read.data && read.status !== 'loading'),
    isGone: computed(() => read.status === 'not-found'),
    activity: computed(() => read.data?.activity),
    bracket,
    load: read.load,
    path: computed(() =>
      bracket.value ? viewerPath(bracket.value, session.currentUser?.userId) : { role: 'spectator' as const },
    ),
    isBusy: computed(() => pending.value > 0),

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
      // Another question may have been asked while the deed was running, since reset doesn't wait
      // for pending changes, and that one must stay open. A failed deed closes its question too,
      // because change turns the error into a toast.
      if (question.value === asking) question.value = undefined
    },
    forget: () => (question.value = undefined),
  })
}
export type BracketState = ReturnType<typeof useBracket>
