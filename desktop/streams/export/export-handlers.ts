/*
 * Answers the page's three kinds of export request. Each handler checks the request, looks up the
 * clip or recording in the library, and has the matching export write its files. Session and clip
 * exports go through the shared export run, so the second of two at once is refused as busy, while
 * a handoff does not take that run. Failures come back as refusals with a reason, and folders or
 * editors are opened only after an export has succeeded.
 */
import { mkdir } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { exportFamily, ExportProgress } from '../../../shared/bridge/exports.ts'
import { refused } from '../../../shared/refused.ts'
import type { Dialogs, SystemServices } from '../../runtime/runtime.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { ExportLibrary } from './export-library.ts'
import { clipsRequest, handoffRequest, sessionRequest } from './export-requests.ts'
import type { ExportRun } from './export-run.ts'
import { clipExportSource, vodExportSource } from './export-source.ts'
import { exportHandoff } from './handoff.ts'
import { launchEditor } from './launch-editor.ts'
import { exportMomentClips } from './moment-clips.ts'
import { exportSession } from './session-export.ts'

/** Brings clips and recordings to the player's video editor. */
export function createExportHandlers(options: {
  library: ExportLibrary
  exportRun: ExportRun
  ffmpegPath: () => string | undefined
  dialogs: Pick<Dialogs, 'open'>
  texts: () => Pick<SystemTexts, 'folders'>
  system: Pick<SystemServices, 'reveal' | 'openFolder'>
  /** Where the player is asked for a folder first. */
  videosFolder: string
  onProgress: (progress: ExportProgress) => void
  onVodExported: () => void
}): Handlers<typeof exportFamily> {
  // ffmpegPath and texts stay functions and are called for each request, so a path or language
  // that changes later is picked up without making the handlers again.
  const { library, exportRun, ffmpegPath, dialogs, texts, system, videosFolder, onProgress, onVodExported } = options
  const progressOf = (clipId: string) => (done: number, total: number) => onProgress({ clipId, done, total })

  async function showFolder(folder: string) {
    if (!(await system.openFolder(folder))) console.warn('[export] could not open the folder', folder)
  }

  async function chooseFolder() {
    const [folder] = await dialogs.open({
      title: texts().folders.export,
      kind: 'folder',
      startIn: videosFolder,
      button: texts().folders.exportHere,
      takesNewFolder: true,
    })
    // The dialog may name a folder that does not exist yet, so it is made here. Without a choice,
    // undefined is passed on and nothing is made.
    if (folder) await mkdir(folder, { recursive: true })
    return folder
  }

  return {
    async session(request) {
      // This parse does not throw on a malformed request, because the schema has a fallback for
      // the whole object.
      const { clipId } = sessionRequest.parse(request)
      if (!clipId) return refused('no-clip')
      const result = await exportRun.run('session export', (signal) =>
        exportSession(clipId, {
          library,
          ffmpegPath: ffmpegPath(),
          chooseFolder,
          signal,
          onProgress: progressOf(clipId),
        }),
      )
      if (result.ok) void showFolder(result.folder)
      return result
    },

    async handoff(request) {
      const { data: wanted } = handoffRequest.safeParse(request)
      if (!wanted) return refused('bad-request')
      const { clipId, target, moments, launch = true } = wanted
      const clip = library.findClip(clipId)
      const vod = library.vodFor(clipId)
      if (!clip && !vod) return refused('no-clip')
      // An id can belong to both a listed clip and a recording. The recording wins, as it knows
      // all its files, and the clip then lends only its title.
      const source = vod ? vodExportSource(vod, clip, wanted) : clip && clipExportSource(clip, library.manifestOf(clip))
      if (!source) return refused('unreadable')
      // Runs outside exportRun, so it can be answered while another export is cutting clips, and
      // has no signal that would stop it.
      const result = await exportHandoff(source, { target, moments, ffmpegPath: ffmpegPath() })
      if (!result.ok) return result

      if (vod) onVodExported()
      const [file = ''] = result.files
      // The order of the conditions matters: no editor is started when the page declined it or
      // when only markers were wanted, and launched is then false.
      const launched = launch && target !== 'markers' && (await launchEditor(target, file))
      // Players who don't start the editor from here get the markers' file shown, to import it by themselves.
      const shown = launch ? file : (result.files.find((path) => path.endsWith('.edl')) ?? file)
      void system.reveal(shown)
      return { ok: true, fileName: basename(shown), launched, moments: result.moments }
    },

    async clips(request) {
      const { data: wanted } = clipsRequest.safeParse(request)
      if (!wanted) return refused('bad-request')
      const { clipId, target, moments, cuts } = wanted
      const vod = library.vodFor(clipId)
      if (!vod) return refused('no-clip')
      const source = vodExportSource(vod, library.findClip(clipId), wanted)
      if (!source) return refused('unreadable')
      // The outer signal ends the whole run, while readClip gives the export a way to stop when
      // this one clip is deleted.
      const result = await exportRun.run('moment clips export', (signal) =>
        exportMomentClips(source, {
          clipId,
          target,
          moments,
          cuts,
          ffmpegPath: ffmpegPath(),
          readClip: library.readClip,
          signal,
          onProgress: progressOf(clipId),
        }),
      )
      if (!result.ok) return result

      // Reached only after the clips were written, so a busy, stopped or failed run does not count
      // as an export of the recording.
      onVodExported()
      const launched = await launchEditor(target, result.file)
      void showFolder(result.folder)
      const { folder, clips, skipped } = result
      return { ok: true, folderName: basename(folder), clips, skipped, launched }
    },
  }
}
