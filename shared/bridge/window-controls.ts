import { event, request } from './define.ts'

/** "asking" means that the player is asked first; one of the others then tells what they have decided. */
export type EndAnswer = 'go' | 'asking' | 'staying'

export const windowControls = {
  minimize: request<() => void>('window:minimize'),
  /** Answers true when the window is now maximised. */
  toggleMaximize: request<() => boolean>('window:toggle-maximize'),
  close: request<() => void>('window:close'),
  /**
   * Kestova is about to end. The page answers with `answerEnd`; where something would be lost, it asks its player
   * first.
   */
  onEnd: event<void>('window:end'),
  answerEnd: request<(answer: EndAnswer) => void>('window:answer-end'),
  /** Whether the page has a post on its way, which the end of Kestova would cut off. */
  setPosting: request<(isPosting: boolean) => void>('window:set-posting'),
  isMaximized: request<() => boolean>('window:is-maximized'),
  onMaximizeChange: event<boolean>('window:maximize-changed'),
  /** True when the window gained the focus, false when it was hidden. */
  onForegroundChange: event<boolean>('window:foreground-changed'),
}
