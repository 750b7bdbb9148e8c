import { onScopeDispose, reactive } from 'vue'

/** What the root view mounts beside the pages, and the frame's buttons open. */
type FrameGuest = 'settings' | 'intro'

const present = reactive(new Set<FrameGuest>())

/** Each of them calls this in its set-up; only then do its buttons show. */
export function joinFrame(guest: FrameGuest) {
  present.add(guest)
  onScopeDispose(() => present.delete(guest))
}

export const isInFrame = (guest: FrameGuest) => present.has(guest)
