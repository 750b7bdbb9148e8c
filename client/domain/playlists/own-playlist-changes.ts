import { createEventHook } from '@vueuse/core'
import { exploreReturn } from '../../core/navigation/explore-return.ts'

/** The player has made, changed or deleted a playlist of theirs: what stands below the editor may list it, too. */
export const ownPlaylistChanged = createEventHook<void>()
ownPlaylistChanged.on(() => exploreReturn.noteOwnChange('playlists'))
