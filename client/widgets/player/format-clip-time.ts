/** "0:07" */
export function formatMinutesSeconds(time: number): string {
  // NaN, infinity and negative times become 0, and 7.9 is cut to 7.
  const seconds = Number.isFinite(time) && time > 0 ? Math.floor(time) : 0
  // Minutes never roll over into hours: 3725 gives 62:05.
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** "00:07" */
export const formatPaddedMinutesSeconds = (time: number) => formatMinutesSeconds(time).padStart(5, '0')

/** "0:07 / 12:30" */
export const formatClipTime = (currentTime: number, duration: number) =>
  `${formatMinutesSeconds(currentTime)} / ${formatMinutesSeconds(duration)}`
