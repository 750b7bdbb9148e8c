import type { LibraryCore } from '../library-core.ts'

/** Keeps which clips are muted, own ones and those of other programs alike. */
export const createMarkMuted =
  ({ clips, settings }: Pick<LibraryCore, 'clips' | 'settings'>) =>
  async (id: string, muted: boolean): Promise<void> => {
    await settings.update(({ mutedClipIds = [] }) => {
      const others = mutedClipIds.filter((each) => each !== id)
      return { mutedClipIds: muted ? [...others, id] : others }
    })
    clips.update(id, { muted })
  }
