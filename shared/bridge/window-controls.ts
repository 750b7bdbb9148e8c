import { event, request } from './define.ts'

export const windowControls = {
  minimize: request<() => void>('window:minimize'),
  /** Answers true when the window is now maximised. */
  toggleMaximize: request<() => boolean>('window:toggle-maximize'),
  close: request<() => void>('window:close'),
  isMaximized: request<() => boolean>('window:is-maximized'),
  onMaximizeChange: event<boolean>('window:maximize-changed'),
  /** True when the window gained the focus, false when it was hidden. */
  onForegroundChange: event<boolean>('window:foreground-changed'),
}
