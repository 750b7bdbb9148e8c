export interface CloseSituation {
  quitting: boolean
  /** A run for quality assurance closes like any other program. */
  qaMode: boolean
  hasTray: boolean
  /** Missing until the player has been asked. */
  consent: 'enabled' | 'declined' | undefined
}

/** What closing the main window means: closing it, asking first, ending Kestova, or going on in the background. */
export function closeDecision({ quitting, qaMode, hasTray, consent }: CloseSituation) {
  if (quitting || qaMode) return 'close'
  if (!consent && hasTray) return 'ask'
  if (consent === 'declined' || !hasTray) return 'quit'
  return 'hide'
}
