/*
 * Decides how the question to streamers is presented, and sends the answer. The presentation is
 * computed from the streaming state, the greeting of this visit, the current user and the clock,
 * so it changes when any of them does. An answer goes through the session store, and only an
 * accepted one leads on to the setup.
 */
import { computed, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { visitsGreeting } from '../../../core/greetings/visit.ts'
import { replaysOneTimePrompts } from '../../../core/one-time-prompts.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useUsersApi, type StreamerAnswer } from '../../../core/session/users-api.ts'
import { useClock } from '../../../core/time/clock.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { trackDesktopEvent } from '../../../domain/streaming/desktop-events.ts'
import { streamerPromptPresentation } from '../../../domain/streaming/streamer-prompt.ts'
import { useStreamingState } from '../../../domain/streaming/streaming-state.ts'

/** Asks "Do you stream?" and, after a yes, opens the steps to set it up. */
export function useStreamerQuestion(openSetup: () => void) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const streaming = useStreamingState()
  const users = useUsersApi()
  const clock = useClock()
  const isAnswering = ref(false)
  const isAnswered = ref(false)

  return {
    isAnswering,
    presentation: computed(() => {
      // Not asked if anything else has greeted the player on this visit.
      if (!streaming.vodImportEnabled || visitsGreeting.value !== undefined) return 'hidden'
      // While one-time prompts are replayed, the card ignores what the user's record says. Once an
      // answer has gone through, the usual rule decides again, or the card would stay.
      if (replaysOneTimePrompts() && !isAnswered.value) return 'card'
      return streamerPromptPresentation(session.currentUser, clock.value.getTime())
    }),
    async answer(answer: StreamerAnswer) {
      // A second click while the first answer is on its way is dropped.
      if (isAnswering.value) return
      isAnswering.value = true
      try {
        await session.changeCurrentUser(
          (userId) => users.answerStreamerPrompt(userId, answer),
          ({ streamerPromptState }) => streamerPromptState === answer,
        )
        // Only reached if the change succeeded. After a failure it stays false, and the player can
        // answer again.
        isAnswered.value = true
        trackDesktopEvent('desktop_streamer_prompt_answered', { choice: answer.toLowerCase() })
        if (answer === 'ACCEPTED') openSetup()
      } catch {
        toast.showError(t('pages.captures.streamer.card.error'))
      }
      isAnswering.value = false
    },
  }
}
