/*
 * Runs an apply from the plan to a stored record: it plans, borders the camera, asks the service
 * for films, downloads sounds and writes down what the finished video will need. Work begun by the
 * service enters through adopt and ends in the same kind of record. Both share a map that holds
 * one token per clip. Starting, adopting or discarding puts in a new token and removes the old
 * record, and after slow steps the older run sees that its token is gone and stores nothing.
 * Templates without films can be applied without the service, provided they change the clip.
 */
import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import type { ApplyStatus, SoundsSkipped, StyleApply } from '../../../shared/bridge/overlays.ts'
import { refused } from '../../../shared/refused.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import type { RenderJobAnswer } from '../../../shared/style-packs/render-request.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { fingerprint } from '../../files/file-print.ts'
import type { ApplyRecord, ApplyRecords, StyledSound } from './apply-records.ts'
import { changesClip, localWorkOf } from './local-work.ts'
import type { OverlayFilms } from './overlay-films.ts'
import type { PlanStyleRender, StyledClip, StyleRenderPlan } from './plan-style.ts'
import { type RenderJobs, renderJobRequest } from './render-jobs.ts'
import type { DownloadStyleSound } from './style-sounds.ts'
import type { StyledFacecams } from './styled-facecam.ts'

/** Lays templates over clips, up to the point where everything is there that the finished video needs. */
export interface StyleApplies {
  start(styled: StyledClip & { source: string }): Promise<StyleApply>
  /** Takes over work that the service has begun; answers how far it is. */
  adopt(clip: LibraryClip, work: AdoptedWork): Promise<ApplyStatus>
  discard(clip: LibraryClip): Promise<void>
}

interface AdoptedWork {
  applyId: string
  packId: string
  format: StylePack['format']
  /**
   * Belongs to jobIds by position: the first job renders the first overlay.
   */
  overlays: readonly { startSec: number; durationSec: number }[]
  jobIds: readonly string[]
  alreadyRendered: readonly string[]
  sounds: readonly { url: string; startSec: number; playedSec: number; gain: number }[]
}

export interface StyleAppliesOptions {
  records: ApplyRecords
  plan: PlanStyleRender
  jobs: Pick<RenderJobs, 'start'>
  films: Pick<OverlayFilms, 'settle'>
  facecams: StyledFacecams
  downloadSound: DownloadStyleSound
  isSignedIn(): boolean
  /** Begins to write down what is said, as that takes a while. */
  beginCaptions(clip: LibraryClip, micOnly: boolean): void
}

/**
 * Overlays of 3 and 4.5 seconds give 7.5, the amount of film to be rendered.
 */
const sum = (overlays: readonly { durationSec: number }[]) =>
  overlays.reduce((total, { durationSec }) => total + durationSec, 0)

/** Which job renders which film; nothing when their numbers differ. */
const pairJobs = (jobIds: readonly string[], overlays: readonly { startSec: number }[]) =>
  jobIds.length === overlays.length
    ? overlays.map(({ startSec }, index) => ({ jobId: jobIds[index] ?? '', startSec }))
    : []

/**
 * The index points into the plan that was sent, so the answer must be read with that same plan. A
 * cue of 4 seconds with an answer of 2.5 lasts 2.5; with an answer of 0, which means unknown, it
 * keeps its 4. Sounds with an unknown index are dropped.
 */
const soundsOf = (plan: StyleRenderPlan, answer: RenderJobAnswer) =>
  answer.sounds.flatMap(({ index, url, playedSec }) => {
    const cue = plan.sounds[index]
    if (!cue) return []
    const durationSec = playedSec > 0 ? Math.min(playedSec, cue.playedSec) : cue.playedSec
    return [{ url, startSec: cue.startSec, durationSec, gain: cue.gain }]
  })

export function createStyleApplies(options: StyleAppliesOptions): StyleApplies {
  const { records, jobs, films, facecams, downloadSound, isSignedIn } = options
  /** The latest apply of each clip, so that an older one that is still running doesn't overwrite it. */
  const latest = new Map<string, symbol>()

  async function takeOver({ filePath }: LibraryClip) {
    const turn = Symbol('apply')
    // Set before the first wait, so a run already under way is outdated at once, even while its
    // record is still being removed.
    latest.set(filePath, turn)
    await records.remove(filePath)
    // Holds for one moment only, so it has to be asked again after each wait that comes before a
    // write.
    return () => latest.get(filePath) === turn
  }

  async function store(clip: LibraryClip, record: Omit<ApplyRecord, 'lost' | 'startedAt'>) {
    const isStored = await records.write(clip.filePath, { ...record, lost: [], startedAt: Date.now() })
    // Captions begin once the record is on disk; if writing failed, there would be no apply for
    // them to belong to.
    if (isStored && record.captions) options.beginCaptions(clip, record.captionsMicOnly === true)
    return isStored
  }

  /** The sounds that could be had. */
  async function fetchSounds(sounds: readonly (Omit<StyledSound, 'file'> & { url: string })[]) {
    const cues = await Promise.all(
      sounds.map(async ({ url, ...cue }) => {
        const file = await downloadSound(url)
        // A failed download gives an empty list, which flat() removes. The others keep their
        // order, and the caller sees the loss by comparing counts.
        return file ? [{ file, ...cue }] : []
      }),
    )
    return cues.flat()
  }

  async function start(styled: StyledClip & { source: string }): Promise<StyleApply> {
    const { clip, pack, source, durationSec } = styled
    // Taken before the slow steps, so the record names the file as it was when planning began.
    const clipFile = fingerprint(clip.filePath)
    const plan = await options.plan(styled)
    const { overlays, skipped } = plan
    const camera = await facecams.withBorder(facecams.plan(clip.filePath, pack.facecam, durationSec), pack.facecam)
    const work = localWorkOf(pack, camera)
    const common = { ...work, applyId: randomUUID(), packId: pack.id, clipFile }

    // Stores an apply that waits for no films, hence 0 expected and no jobs. It takes a turn of
    // its own, which outdates the one held by start, so start must check its own turn before
    // coming here.
    async function applyHere(sounds: StyledSound[], soundsSkipped?: SoundsSkipped): Promise<StyleApply> {
      const isLatest = await takeOver(clip)
      if (!isLatest()) return refused('superseded')
      if (!(await store(clip, { ...common, expected: 0, jobs: [], renderSec: 0, sounds })))
        return refused('enqueue-failed')
      return answer({ enqueued: 0, alreadyRendered: [] }, sounds, soundsSkipped)
    }
    const answer = (
      { enqueued, alreadyRendered }: Pick<RenderJobAnswer, 'enqueued' | 'alreadyRendered'>,
      sounds: StyledSound[],
      soundsSkipped?: SoundsSkipped,
    ): StyleApply => ({
      ok: true,
      enqueued,
      alreadyRendered,
      expected: overlays.length,
      skipped,
      sounds: sounds.length,
      ...(soundsSkipped && { soundsSkipped }),
    })
    // Being offline is acceptable just for a template without overlays that still changes the
    // clip, for instance through its local work. Its sounds are then left out and reported as
    // skipped.
    const applyOffline = (otherwise: 'not-signed-in' | 'enqueue-failed') =>
      overlays.length === 0 && changesClip(work) ? applyHere([], 'offline') : refused(otherwise)

    // With neither films nor sounds the service isn't needed, so this is settled before signing in
    // matters.
    if (overlays.length === 0 && plan.sounds.length === 0)
      return changesClip(work) ? applyHere([]) : refused('no-overlays')
    if (!isSignedIn()) return applyOffline('not-signed-in')

    // From here on the clip's earlier record is gone, whatever the service answers.
    const isLatest = await takeOver(clip)
    const started = await jobs.start(renderJobRequest(basename(clip.filePath), pack, source, plan))
    // Tested before the answer is looked at, so that an outdated run can't begin an offline apply
    // over a newer one.
    if (!isLatest()) return refused('superseded')
    if (started === 'refused') return refused('enqueue-failed')
    if (started === 'unreachable') return applyOffline('enqueue-failed')

    const wanted = soundsOf(plan, started)
    const sounds = await fetchSounds(wanted)
    if (!isLatest()) return refused('superseded')
    const soundsSkipped = sounds.length < wanted.length ? 'download-failed' : undefined
    // The service was asked for sounds alone. If none arrived and nothing local changes the clip,
    // there is nothing to store, and the reason depends on whether downloads failed.
    if (overlays.length === 0) {
      if (sounds.length > 0 || changesClip(work)) return applyHere(sounds, soundsSkipped)
      return refused(soundsSkipped ? 'enqueue-failed' : 'no-overlays')
    }
    // The expected count comes from the plan, not from the jobs, which are empty when their number
    // doesn't match the overlays.
    const isStored = await store(clip, {
      ...common,
      expected: overlays.length,
      jobs: pairJobs(started.jobIds, overlays),
      renderSec: sum(overlays),
      sounds,
    })
    if (!isStored) return refused('enqueue-failed')
    // Films that were ready beforehand are settled right away, but after the record has been
    // stored.
    if (started.alreadyRendered.length > 0) await films.settle(clip, started.alreadyRendered)
    return answer(started, sounds, soundsSkipped)
  }

  async function adopt(clip: LibraryClip, work: AdoptedWork): Promise<ApplyStatus> {
    const { applyId, packId, format, overlays } = work
    // The same quote can arrive twice, directly and by catching up. Taking it over again would
    // remove the record and the progress in it.
    if (records.read(clip.filePath)?.applyId === applyId) return records.status(clip.filePath)
    const clipFile = fingerprint(clip.filePath)
    const isLatest = await takeOver(clip)
    // The service's playedSec is used as the length directly; there is no local plan here to limit
    // it.
    const sounds = await fetchSounds(work.sounds.map(({ playedSec, ...cue }) => ({ ...cue, durationSec: playedSec })))
    // If a newer apply took the clip during the downloads, nothing is written, and the answer
    // below describes what is recorded by then.
    if (isLatest()) {
      const jobsOfClip = pairJobs(work.jobIds, overlays)
      const record = { applyId, packId, clipFile, format, expected: overlays.length, jobs: jobsOfClip, sounds }
      await store(clip, { ...record, renderSec: sum(overlays) })
    }
    return work.alreadyRendered.length > 0 ? films.settle(clip, work.alreadyRendered) : records.status(clip.filePath)
  }

  return {
    start,
    adopt,
    async discard(clip) {
      // Taking a turn without using it is enough: the record goes, and an apply still running
      // finds itself superseded.
      await takeOver(clip)
    },
  }
}
