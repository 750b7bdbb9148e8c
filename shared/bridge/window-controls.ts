import { event, request } from './define.ts'

/**
 * "asking" means that the player is asked first; "staying" or one of the others then tells what they have decided.
 * "posting" is "go", but a post is still on its way.
 */
export type EndAnswer = 'go' | 'posting' | 'asking' | 'staying'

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
  isMaximized: request<() => boolean>('window:is-maximized'),
  onMaximizeChange: event<boolean>('window:maximize-changed'),
  /** True when the window gained the focus, false when it was hidden. */
  onForegroundChange: event<boolean>('window:foreground-changed'),
}
