/** How to make a sound. */
export interface Recipe {
  name: string
  seconds: number
  /** The sound wave, as a formula of the time for ffmpeg. */
  wave: string
  /** The ffmpeg filters for the wave. */
  through?: string
}

export const NOISE = '(random(0)*2-1)'
export const tone = (hertz: number | string) => `sin(2*PI*${hertz}*t)`
/** A tone that moves from one pitch to another in this time. */
export const sweep = (from: number, to: number, seconds: number) =>
  `sin(2*PI*(${from}*t+${(to - from) / (2 * seconds)}*t*t))`
/** Notes that fade out. `at` is the second at which each begins. */
export const notes = (fade: number, ...played: readonly (readonly [hertz: number, at: number])[]) =>
  played
    .map(
      ([hertz, at]) =>
        `gte(t,${at})*exp(-${fade}*(t-${at}))*(${tone(hertz)}+0.4*${tone(hertz * 2)}+0.2*${tone(hertz * 3)})`,
    )
    .join('+')
export const brass = (hertz: number | string) =>
  `(${tone(hertz)}+0.7*${tone(`2*${hertz}`)}+0.5*${tone(`3*${hertz}`)}+0.35*${tone(`4*${hertz}`)})`
export const HALL = 'aecho=0.8:0.7:60|110|190:0.35|0.25|0.15'
