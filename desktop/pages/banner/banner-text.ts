/** A key or a controller button, and what it does. */
export interface ShownKey {
  name: string
  does: string
}

export interface BannerText {
  title: string
  detail?: string
  keys?: ShownKey[]
  /** Something did not work. */
  isBad?: true
  /** Something was saved, which may be heard. */
  isSaved?: true
}

const lockedTexts: Readonly<Record<string, string>> = {
  update: 'Update Kestova to capture again.',
  offline: 'Capture is back once Kestova is online.',
}

function captureKeys(query: URLSearchParams): ShownKey[] {
  const actions = [
    ['hotkey', 'Clip'],
    ['snip', 'Snip'],
    ['quickSnip', 'Quick snip'],
  ] as const
  return actions.flatMap(([parameter, does]) => {
    const name = query.get(parameter) || query.get(`${parameter}Pad`)
    return name ? [{ name, does }] : []
  })
}

/** The controller's buttons, where the keys stand already. */
function padText(query: URLSearchParams): string | undefined {
  const buttons = [
    ['hotkey', 'clips'],
    ['snip', 'snips'],
    ['quickSnip', 'snips quickly'],
  ] as const
  const texts = buttons.flatMap(([parameter, does]) => {
    const pad = query.get(`${parameter}Pad`)
    return pad && query.get(parameter) ? [`${pad} ${does}`] : []
  })
  return texts.length > 0 ? texts.join(', ') : undefined
}

/** What the banner says, from the query of its address. */
export function bannerText(query: URLSearchParams): BannerText {
  const reason = query.get('reason') ?? ''
  switch (query.get('mode')) {
    case 'clip-taken':
      return { title: 'Clip saved', detail: 'to your library', isSaved: true }
    case 'clip-error':
      return { title: 'That clip didn’t save', detail: 'Kestova’s notification says why.', isBad: true }
    case 'auto-clip':
      return { title: reason || 'CLIP', detail: 'Clipped for you', isSaved: true }
    case 'auto-clip-off':
      return {
        title: 'No auto-clips in practice',
        detail: 'Your own clips still work.',
        keys: captureKeys(query),
      }
    case 'snip-taken':
      return { title: 'Screenshot saved', detail: 'to your library', isSaved: true }
    case 'snip-error':
      return { title: 'That screenshot didn’t save', detail: 'Kestova’s notification says why.', isBad: true }
    case 'capture-locked':
      return { title: 'Capture is paused', detail: lockedTexts[reason] ?? '', isBad: true }
    default: {
      const detail = padText(query)
      return { title: 'Ready when you are', keys: captureKeys(query), ...(detail && { detail }) }
    }
  }
}
