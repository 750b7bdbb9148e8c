interface SliderPlace {
  at: number
  /** It begins at 0. */
  end: number
  step: number
}

/** Where a key takes a slider; nothing for a key that moves none. One that does has no other effect. */
export function takeSliderKey(event: KeyboardEvent, { at, end, step }: SliderPlace): number | undefined {
  const target = { ArrowLeft: at - step, ArrowRight: at + step, Home: 0, End: end }[event.key]
  if (target === undefined) return undefined
  event.preventDefault()
  event.stopPropagation()
  return target
}
