/** Two short tones, the second one higher. Played when something was saved. */
const TONES = [
  { hertz: 660, atSec: 0 },
  { hertz: 990, atSec: 0.09 },
]
/**
 * Longer than the 0.09 seconds between the two starts, so the tones overlap by 0.07 seconds.
 */
const TONE_SEC = 0.16
const LOUDNESS = 0.12

export function playChime(): void {
  const context = new AudioContext()
  for (const { hertz, atSec } of TONES) {
    const tone = new OscillatorNode(context, { type: 'triangle', frequency: hertz })
    const volume = new GainNode(context, { gain: 0 })
    const start = context.currentTime + atSec
    volume.gain.setValueAtTime(LOUDNESS, start)
    // An exponential ramp can't reach zero, so the tone fades to nearly nothing before it stops.
    volume.gain.exponentialRampToValueAtTime(0.001, start + TONE_SEC)
    tone.connect(volume).connect(context.destination)
    tone.start(start)
    tone.stop(start + TONE_SEC)
  }
}
