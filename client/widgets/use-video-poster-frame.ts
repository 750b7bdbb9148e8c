const FIRST_FRAME_S = 0.001

/** Some browsers show a video's first frame only after a seek. Returns whether one was necessary. */
export function revealPosterFrame(video: HTMLVideoElement): boolean {
  if (video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA || video.currentTime !== 0) return false
  try {
    video.currentTime = FIRST_FRAME_S
    return true
  } catch {
    return false
  }
}
