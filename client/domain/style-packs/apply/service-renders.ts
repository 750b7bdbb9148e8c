/*
 * Links the notification stream to the bridge and the job service. Finished films and quotes are
 * passed on to the program, while a started order is adopted and its clips become jobs through
 * `track`. Catching up takes the same path, whenever the stream opens and at once for a signed-in
 * user. The listeners last as long as the scope that called the composable.
 */
import { onScopeDispose } from 'vue'
import type { AdoptedClip } from '../../../../shared/bridge/overlays.ts'
import { getBridge } from '../../../core/build.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { textOf, type Metadata } from '../../notifications/metadata.ts'
import { onStreamEvent, onStreamOpen } from '../../notifications/index.ts'
import { useStyleApplyJobs } from './apply-jobs.ts'

/**
 * Missing or unreadable numbers become 0.
 */
const numberOf = (metadata: Metadata, name: string) => Number(metadata[name]) || 0

/** Hands the program what the service says of renders: of films that are finished, and of what an assistant orders. */
export function useServiceRenders() {
  const overlays = getBridge()?.overlays
  if (!overlays) return
  const { track } = useStyleApplyJobs()

  async function follow(adopting: Promise<readonly AdoptedClip[]>) {
    const clips = await adopting.catch((error: unknown) => {
      console.warn('[stylepacks] could not take over an assistant’s renders', error)
      // An empty list lets the loop below run without tracking anything.
      return []
    })
    // `track` replaces a job that the clip already has. The false makes its first check read the
    // program's own status instead of asking the service.
    for (const { clipId, clipName, status } of clips) track(clipId, clipName, status, false)
  }
  const catchUp = () => follow(overlays.assistantCatchUp())

  function onReady(metadata: Metadata) {
    const jobId = textOf(metadata, 'jobId')
    const clipBasename = textOf(metadata, 'clipBasename')
    if (!jobId || !clipBasename) return
    const place = { startSec: numberOf(metadata, 'startSec'), overlayIndex: numberOf(metadata, 'overlayIndex') }
    // A film that is not collected now is asked for later on.
    overlays?.collect({ jobId, clipBasename, ...place }).catch(() => {})
  }

  function onAssistant(metadata: Metadata) {
    const quoteId = textOf(metadata, 'quoteId')
    if (!quoteId) return
    if (metadata['stage'] === 'started') void follow(overlays!.assistantAdopt(quoteId))
    if (metadata['stage'] !== 'quote') return
    const packId = textOf(metadata, 'packId')
    // Read at each event, so a quote carries the name of whoever is signed in then.
    const handle = useAuthenticationStore().currentUser?.displayName
    overlays
      ?.assistantQuote({
        quoteId,
        clipIds: (textOf(metadata, 'clipIds') ?? '').split(',').filter(Boolean),
        ...(packId && { packId }),
        ...(handle && { handle }),
      })
      .catch(() => {})
  }

  const stops = [
    onStreamEvent('RENDER_READY', onReady),
    onStreamEvent('ASSISTANT_RENDER', onAssistant),
    onStreamOpen(catchUp).off,
  ]
  onScopeDispose(() => stops.forEach((stop) => stop()))
  // The stream may have been there first.
  if (useAuthenticationStore().isAuthenticated) void catchUp()
}
