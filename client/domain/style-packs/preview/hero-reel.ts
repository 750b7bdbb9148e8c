/** A short film of play, to show templates on. */

export const REEL_NARROW_MAX_PX = 767
export const SAMPLE_REEL_POSTER = '/home-hero/clip-preview-poster.jpg'
export const sampleReelPath = (isNarrow: boolean) => `/home-hero/clip-preview${isNarrow ? '-mobile' : ''}.mp4`

/** Fills the canvas with the film's picture, cut where it does not fit. False while there is none. */
export function paintCoverFrame(canvas: HTMLCanvasElement, video: HTMLVideoElement): boolean {
  const context = canvas.getContext('2d')
  if (!context || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return false
  const scale = Math.max(canvas.width / video.videoWidth, canvas.height / video.videoHeight)
  const [width, height] = [video.videoWidth * scale, video.videoHeight * scale]
  context.drawImage(video, (canvas.width - width) / 2, (canvas.height - height) / 2, width, height)
  return true
}
