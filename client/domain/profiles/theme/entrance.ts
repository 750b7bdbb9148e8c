/*
 * Plays the entrance of a profile page with the browser's animation API. A table holds the
 * starting keyframe and timing of each choice; `runEntrance` looks one up, animates the marked
 * parts one after another and hands back a function that cancels them. `useEntrance` ties this to
 * a Vue scope and holds that function, so that an earlier run ends before the next begins and when
 * the scope is disposed of.
 */
import { onScopeDispose, watch, type Ref } from 'vue'
import type { ProfileAnimation } from '../../../../shared/service/profiles.ts'
import { motionReduced } from '../../../core/screen/motion.ts'
import { isHexColor } from './colors.ts'

interface Entrance {
  readonly key: ProfileAnimation
  /** Of its texts, under `pages.profileTheme.animations`. */
  readonly text: string
  readonly icon: string
  readonly category: 'none' | 'subtle' | 'bold' | 'showcase'
  /**
   * Without it the entry animates nothing. An empty object still fades, because `runEntrance` adds
   * the opacity itself.
   */
  readonly from?: Keyframe
  readonly durationMs?: number
  readonly easing?: string
  /** Between one part of the page and the next. */
  readonly gapMs?: number
}

const OUT = [
  'cubic-bezier(0.33, 1, 0.68, 1)',
  'cubic-bezier(0.25, 1, 0.5, 1)',
  'cubic-bezier(0.22, 1, 0.36, 1)',
] as const
/**
 * The control value above 1 carries the movement past its goal before it settles, so a part
 * growing from 0.92 is briefly larger than its final size.
 */
const OVERSHOOT = 'cubic-bezier(0.34, 1.4, 0.64, 1)'

/** How the parts of a profile may come in, in the order in which players choose. */
export const PROFILE_ANIMATIONS: readonly Entrance[] = [
  { key: 'none', text: 'none', icon: 'tabler-circle-off', category: 'none' },
  {
    key: 'fade-in',
    text: 'fadeIn',
    icon: 'tabler-shadow',
    category: 'subtle',
    from: {},
    durationMs: 600,
    easing: OUT[0],
    gapMs: 50,
  },
  {
    key: 'slide-up',
    text: 'slideUp',
    icon: 'tabler-arrow-up',
    category: 'subtle',
    from: { translate: '0 32px' },
    durationMs: 700,
    easing: OUT[1],
    gapMs: 80,
  },
  {
    key: 'scale-in',
    text: 'scaleIn',
    icon: 'tabler-zoom-in',
    category: 'subtle',
    from: { scale: '0.92' },
    durationMs: 650,
    easing: OVERSHOOT,
    gapMs: 60,
  },
  {
    key: 'blur-reveal',
    text: 'blurReveal',
    icon: 'tabler-blur',
    category: 'bold',
    from: { filter: 'blur(14px)' },
    durationMs: 900,
    easing: OUT[0],
    gapMs: 70,
  },
  {
    key: 'stagger-rise',
    text: 'staggerRise',
    icon: 'tabler-stairs-up',
    category: 'showcase',
    from: { transform: 'perspective(800px) translateY(60px) rotateX(-15deg)' },
    durationMs: 850,
    easing: OUT[2],
    gapMs: 120,
  },
  {
    key: 'glow-pulse',
    text: 'glowPulse',
    icon: 'tabler-sparkles',
    category: 'showcase',
    from: {},
    durationMs: 550,
    easing: OUT[0],
    gapMs: 50,
  },
]

const GLOW_MS = 600
const TEAL = '#2DD4BF'

/** Not every part is a box: this light follows letters and pictures, too. */
function glow(accent: string | null | undefined): Keyframe[] {
  // Two alpha digits are appended to this colour below, which gives valid CSS only for the
  // six-digit form.
  const color = isHexColor(accent) ? accent : TEAL
  const light = (near: string, far: string) => ({
    filter: `drop-shadow(0 0 12px ${color}${near}) drop-shadow(0 0 24px ${color}${far})`,
  })
  // Both keyframes list the same filter functions, so the browser can blend between them: from
  // transparent to alpha 8c (140 of 255, about 55%) near the part and 40 (about 25%) further out.
  return [light('00', '00'), light('8c', '40')]
}

/** Brings in what carries `data-profile-animate`. Answers how to end it at once; nothing of it stays. */
export function runEntrance(key: string | null | undefined, root: HTMLElement, accent?: string | null): () => void {
  const entrance = PROFILE_ANIMATIONS.find((each) => each.key === key)
  // 'none' has no `from`, so it ends here just as an unknown key does.
  if (!entrance?.from || motionReduced()) return () => {}
  const { from, durationMs = 0, easing = 'ease', gapMs = 0 } = entrance
  const marked = [...root.querySelectorAll<HTMLElement>('[data-profile-animate]')]
  // A page without marked parts comes in as a whole. Otherwise delays follow document order: with
  // 'stagger-rise' the third part starts after 2 × 120 = 240 ms.
  const animations = (marked.length > 0 ? marked : [root]).flatMap((part, index) => {
    const delay = index * gapMs
    // The empty last keyframe stands for the part's own style. Filling backwards holds the first
    // keyframe during the delay; without it, later parts would be visible, vanish and then come
    // in.
    const coming = part.animate([{ opacity: 0, ...from }, {}], {
      duration: durationMs,
      delay,
      easing,
      fill: 'backwards',
    })
    if (entrance.key !== 'glow-pulse') return [coming]
    // Starts when this part has arrived. Two alternating rounds let the light rise and fade again,
    // 1200 ms in all.
    const shining = part.animate(glow(accent), {
      duration: GLOW_MS,
      delay: delay + durationMs,
      easing: 'ease-in-out',
      direction: 'alternate',
      iterations: 2,
    })
    return [coming, shining]
  })
  return () => animations.forEach((animation) => animation.cancel())
}

/** Plays the page's entrance once it has something to show, and again when its player chooses another. */
export function useEntrance(
  root: Readonly<Ref<HTMLElement | null>>,
  chosen: () => { readonly key: string | null | undefined; readonly accent: string | null | undefined } | undefined,
) {
  let end: (() => void) | undefined
  // Only the key is watched, so a new accent alone replays nothing. Flushing after the render
  // means that the root and its marked parts are in the document when they are looked up.
  watch(
    () => chosen()?.key,
    (key) => {
      end?.()
      end = root.value ? runEntrance(key, root.value, chosen()?.accent) : undefined
    },
    { flush: 'post' },
  )
  onScopeDispose(() => end?.())
}
