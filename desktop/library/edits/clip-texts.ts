/*
 * Stores the titles, game names and markers that players give to clips. Each change is first
 * written to where it is kept, then shown in the clip list, passed to the cloud and announced with
 * `changed`; when that first write fails, the steps after it don't happen. Own clips are kept in
 * the index, and their game and markers in the manifest as well. For clips of other programs only
 * the title can be set, and the settings hold it. Markers also take a turn on the clip's file,
 * since an edit may shift what their times refer to.
 */
import { defined, patched } from '../../../shared/defined.ts'
import { clampText, clampTitle, MAX_TITLE_UNITS } from '../../../shared/moments.ts'
import type { ManifestMoment } from '../../../shared/records/clip-manifest.ts'
import type { ClipMarker, EditRefusal, LibraryClip, TrimSection, UserMarker } from '../../../shared/records/library.ts'
import { isOwn, UNTITLED, type LibraryCore } from '../library-core.ts'
import { markId } from '../list/mark-id.ts'
import { cutMarkers } from '../manifests/cut-manifest.ts'
import { refused } from '../rewrites/clip-rewrites.ts'

const MAX_MARKERS = 50
const MAX_LABEL_CHARACTERS = 24

/** What players write about their clips. */
export interface ClipTexts {
  setClipTitle(id: string, title: string): Promise<LibraryClip | undefined>
  setClipGame(id: string, name: string): Promise<{ clip: LibraryClip; remembered: boolean } | undefined>
  setUserMarkers(id: string, markers: unknown): Promise<{ ok: true; markers: ClipMarker[] } | EditRefusal>
}

/** The game's name as picked; nothing for one that is empty or too long. */
export function pickedGameName(name: string): string | undefined {
  // The limit counts UTF-16 units after trimming and includes the limit itself.
  const game = name.trim()
  return game !== '' && game.length <= MAX_TITLE_UNITS ? game : undefined
}

export const cleanMarkerLabel = (label: unknown): string | undefined => {
  if (typeof label !== 'string') return undefined
  // Spreading splits by code points, so the cut can't halve a surrogate pair. The second trim is
  // for a cut that ends on a space: if the 24th character is one, 23 remain. An empty result
  // becomes undefined.
  return [...label.replace(/\s+/g, ' ').trim()].slice(0, MAX_LABEL_CHARACTERS).join('').trim() || undefined
}

/** Keeps the markers that lie inside the clip, in order. */
function cleanUserMarkers(markers: unknown, durationSec: number | undefined): UserMarker[] {
  // Anything but an array counts as no markers. The limit applies after sorting, so the earliest
  // markers are the ones that stay.
  const entries = Array.isArray(markers) ? (markers as Partial<UserMarker>[]) : []
  return entries
    .filter((marker) => {
      const atSec = marker?.atSec
      // NaN fails the comparison with 0. A marker exactly at the end stays, and an unknown or zero
      // duration sets no upper limit.
      return typeof atSec === 'number' && atSec >= 0 && Number.isFinite(atSec) && !(durationSec && atSec > durationSec)
    })
    .map(({ atSec = 0, label }) => defined({ atSec: Math.round(atSec * 1000) / 1000, label: cleanMarkerLabel(label) }))
    .toSorted((a, b) => a.atSec - b.atSec)
    .slice(0, MAX_MARKERS)
}

/** Moves markers to their place in the present clip: it may have been trimmed or reverted after the page showed it. */
function markersAfterEdit(markers: readonly UserMarker[], seen: TrimSection | undefined, now: TrimSection | undefined) {
  if (seen?.startSec === now?.startSec && seen?.endSec === now?.endSec) return markers
  // Both windows count from the start of the original. If the page saw the whole clip and it is
  // now 10 to 25, the shift is 10 and the length 15, so a marker at 12 belongs at 2. After a
  // revert the shift is negative, and nothing limits the end.
  const startSec = (now?.startSec ?? 0) - (seen?.startSec ?? 0)
  return cutMarkers(markers, startSec, now ? now.endSec - now.startSec : Infinity)
}

/**
 * Both must match, so a custom moment from another source survives when the player's markers are
 * replaced.
 */
const isOwnMoment = ({ category, source }: ManifestMoment) => category === 'custom' && source === 'manual'

export function createClipTexts(
  core: Pick<
    LibraryCore,
    'access' | 'changed' | 'clips' | 'cloud' | 'games' | 'index' | 'manifests' | 'settings' | 'turns'
  >,
  /** The titles that other programs gave their clips. */
  sourceTitles: { get(id: string): string | undefined },
): ClipTexts {
  const { access, clips, cloud, games, index, manifests, settings, turns } = core

  /** False when it could not be kept. */
  async function storeTitle(clip: LibraryClip, title: string) {
    if (isOwn(clip)) return index.patch(clip.filePath, { title: title || undefined })
    const mark = markId(clip)
    await settings.update(({ importedClipTitles = {} }) => {
      // Takes the former title out first, so that an empty title leaves no entry behind.
      const { [mark]: _, ...others } = importedClipTitles
      return { importedClipTitles: title ? { ...others, [mark]: title } : others }
    })
    // Reads the settings back to learn whether the change was kept. A missing entry equals the
    // empty title, so a removal counts as stored, too.
    return (settings.read().importedClipTitles?.[mark] ?? '') === title
  }

  /** Puts the player's markers in the place of the former ones; answers all that the clip has now. */
  async function storeMarkers({ filePath, capturedAt, durationSec = 0 }: LibraryClip, own: readonly UserMarker[]) {
    // `own` is the full new set: former custom markers go, while those of other categories stay.
    const others = (index.read(filePath)?.markers ?? []).filter(({ category }) => category !== 'custom')
    const markers = [...others, ...own.map((marker): ClipMarker => ({ ...marker, category: 'custom' }))].toSorted(
      (a, b) => a.atSec - b.atSec,
    )
    if (!(await index.patch(filePath, { markers: markers.length > 0 ? markers : undefined }))) return undefined
    // Clearing the markers of a clip without a manifest doesn't create one.
    const manifest =
      manifests.read(filePath) ??
      (own.length > 0 ? await manifests.seed(filePath, { capturedAt, durationSec }) : undefined)
    if (manifest) {
      const moments = own.map((marker): ManifestMoment => ({ ...marker, category: 'custom', source: 'manual' }))
      await manifests.write(filePath, {
        ...manifest,
        moments: [...manifest.moments.filter((moment) => !isOwnMoment(moment)), ...moments],
      })
    }
    return markers
  }

  return {
    async setClipTitle(id, text) {
      const clip = clips.find(id)
      if (!clip) return undefined
      const title = clampTitle(text.trim())
      if (!(await storeTitle(clip, title))) return undefined
      // What the list shows once the title is cleared. For another program's clip that is its
      // source title or, if none is known, the title it has now.
      const untitled = isOwn(clip) ? UNTITLED : (sourceTitles.get(id) ?? clip.title)
      const renamed = clips.update(id, { title: title || untitled })
      if (clip.cloudClipId) cloud.setTitle(clip.cloudClipId, title || (isOwn(clip) ? '' : clampTitle(untitled)))
      core.changed()
      return renamed
    },

    async setClipGame(id, name) {
      const clip = clips.find(id)
      const game = pickedGameName(name)
      if (!clip || !game || !isOwn(clip)) return undefined
      const { filePath } = clip
      if (!(await index.patch(filePath, { game, gamePicked: true }))) return undefined
      const manifest = manifests.read(filePath)
      // Spreads the former game, so that only its name changes.
      if (manifest) await manifests.patch(filePath, { game: { ...manifest.game, name: game } })
      const program = index.read(filePath)?.program
      const remembered = program ? await games.remember(program, game) : false
      const renamed = clips.update(id, { game })
      if (clip.cloudClipId) cloud.setGame(clip.cloudClipId, clampText(game, MAX_TITLE_UNITS))
      core.changed()
      return renamed && { clip: renamed, remembered }
    },

    async setUserMarkers(id, wanted) {
      const clip = clips.find(id)
      if (!clip || !isOwn(clip)) return refused('clip not found')
      const { filePath, durationSec } = clip
      const shown = () => index.read(filePath)?.original?.window
      // Taken before waiting for the turn, as the times sent refer to this window. An edit that
      // finishes during the wait changes what `shown` answers inside the turn, and the markers are
      // moved by the difference.
      const seen = shown()
      const stored = await turns.take(filePath, async () => {
        // Checked only now, because the file may be missing for a moment during an edit.
        if (!(await access.isAllowed(filePath))) return refused('file unavailable')
        const own = markersAfterEdit(cleanUserMarkers(wanted, durationSec), seen, shown())
        return (await storeMarkers(clip, own)) ?? refused('markers not saved')
      })
      // A refusal carries `ok`; the stored markers are a plain array.
      if ('ok' in stored) return stored
      const kept = stored.length > 0 ? stored : undefined
      // If the clip has left the list meanwhile, the cloud gets a patched copy of the one found at
      // the start.
      cloud.syncManifest(clips.update(id, { markers: kept }) ?? patched(clip, { markers: kept }))
      core.changed()
      return { ok: true, markers: stored }
    },
  }
}
