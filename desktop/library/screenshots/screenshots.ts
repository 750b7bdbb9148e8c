/*
 * Joins the screenshot index to the cloud ledger, which links files by path, and to the remembered
 * game names. Each edit goes to the index first; only if that answers with success are links,
 * cloud and remembered names adjusted and the library told of the change. Listing adds the cloud
 * id to screenshots whose file is unchanged since it was linked.
 */
import { clampTitle } from '../../../shared/moments.ts'
import type { ScreenshotRecord } from '../../../shared/records/library.ts'
import { fileChangedSince } from '../cloud/cloud-ledger.ts'
import { pickedGameName } from '../edits/clip-texts.ts'
import type { LibraryCore } from '../library-core.ts'
import type { ScreenshotIndex } from './screenshot-index.ts'

/** The player's screenshots, with their links to the cloud. */
export interface Screenshots {
  getScreenshots(): Promise<ScreenshotRecord[]>
  deleteScreenshot(id: string): Promise<boolean>
  setScreenshotTitle(id: string, title: string): Promise<ScreenshotRecord | undefined>
  setScreenshotGame(
    id: string,
    name: string,
  ): Promise<{ screenshot: ScreenshotRecord; remembered: boolean } | undefined>
  /** A new picture takes the old one's place; an empty title takes the title away. */
  saveSnipEdits(id: string, edits: { pngBase64?: string; title?: string }): Promise<ScreenshotRecord | undefined>
}

export function createScreenshots(
  core: Pick<LibraryCore, 'changed' | 'cloud' | 'games' | 'ledger'>,
  index: ScreenshotIndex,
  folder: () => string,
): Screenshots {
  const { cloud, games, ledger } = core

  return {
    async getScreenshots() {
      const links = new Map(ledger.links().map((link) => [link.path, link]))
      return (await index.list(folder())).map((screenshot) => {
        const link = links.get(screenshot.filePath)
        // If another program has changed the picture, its copy in the cloud shows the old one.
        if (!link || fileChangedSince(link.path, link)) return screenshot
        return { ...screenshot, cloudClipId: link.cloudClipId }
      })
    },
    async deleteScreenshot(id) {
      // Read before the deletion, since the index can't turn the id into a path once the record is
      // gone.
      const path = index.find(id)?.filePath
      const deleted = await index.delete(id)
      if (deleted && path) await ledger.unlink(path)
      if (deleted) core.changed()
      return deleted
    },
    async setScreenshotTitle(id, title) {
      const screenshot = await index.setTitle(id, title)
      if (screenshot) core.changed()
      return screenshot
    },
    async setScreenshotGame(id, name) {
      const game = pickedGameName(name)
      // An empty name skips the index, and both that and an unknown id end in undefined.
      const picked = game && (await index.pickGame(id, game))
      if (!picked) return undefined
      const { screenshot, program } = picked
      // Without a known program there is nothing to remember the name for, so only this screenshot
      // changes.
      const remembered = program ? await games.remember(program, game) : false
      const link = ledger.linkOf(screenshot.filePath)
      if (link) cloud.setGame(link.cloudClipId, clampTitle(game))
      core.changed()
      return { screenshot, remembered }
    },
    async saveSnipEdits(id, { pngBase64, title }) {
      let screenshot = index.find(id)
      if (pngBase64 !== undefined) {
        screenshot = await index.replaceImage(id, pngBase64)
        // A failed replacement ends the whole edit: the title stays as it was and the cloud link
        // is kept.
        if (!screenshot) return undefined
        await ledger.unlink(screenshot.filePath) // the copy in the cloud shows the old picture
      }
      // Runs after the replacement, so the answer carries both changes. Without a title the record
      // from above is returned.
      if (title !== undefined) screenshot = await index.setTitle(id, title)
      if (screenshot) core.changed()
      return screenshot
    },
  }
}
