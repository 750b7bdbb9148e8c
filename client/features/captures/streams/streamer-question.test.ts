/*
 * Checks that the presentation reacts to a greeting that comes after the question was set up, by
 * going from a card to hidden.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { noteGreeting } from '../../../core/greetings/visit.ts'
import { useStreamingState } from '../../../domain/streaming/streaming-state.ts'
import { fakeBridge } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { signIn } from '../test-page.ts'
import { useStreamerQuestion } from './streamer-question.ts'

test('the question to streamers is not asked while something else greets the player', () => {
  setActivePinia(createPinia())
  fakeBridge()
  signIn('mirelle')
  // The import must be enabled. Otherwise, the question would be hidden from the start.
  useStreamingState().twitch = { linked: false, vodImportEnabled: true }
  const { presentation } = inSetup(() => useStreamerQuestion(() => {}))
  expect(presentation.value).toBe('card')
  noteGreeting('first-question')
  expect(presentation.value).toBe('hidden')
})
