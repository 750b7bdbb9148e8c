import { appTranslate } from '../../i18n/index.ts'
import { ACHIEVEMENT_CLASS, type ToastAction, toastBus, type ToastMessage } from './toast-bus.ts'

const LIFE_MS = 3000
const ERROR_WITH_ACTION_LIFE_MS = 8000
const SUCCESS_WITH_ACTION_LIFE_MS = 6000
const NOTIFICATION_LIFE_MS = 5000
const ACHIEVEMENT_LIFE_MS = 10_000

const post = (message: ToastMessage) => void toastBus.add.trigger(message)

/** Short notices at the top of the window. Works outside components too. */
export const useKestovaToast = () => ({
  showError(detail = '', action?: ToastAction) {
    const life = action ? ERROR_WITH_ACTION_LIFE_MS : LIFE_MS
    post({ severity: 'error', summary: appTranslate('toast.error'), detail, life, ...(action && { action }) })
  },

  showSuccess(detail = '', action?: ToastAction) {
    const life = action ? SUCCESS_WITH_ACTION_LIFE_MS : LIFE_MS
    post({ severity: 'success', summary: appTranslate('toast.success'), detail, life, ...(action && { action }) })
  },

  showWarning(detail: string, life = LIFE_MS) {
    post({ severity: 'warn', summary: appTranslate('toast.warn'), detail, life })
  },

  showInfo(detail: string) {
    post({ severity: 'info', summary: appTranslate('toast.info'), detail, life: LIFE_MS })
  },

  showNotification(icon: string, title: string, body: string) {
    const words = title && body ? { summary: title, detail: body } : { summary: title || body }
    post({ severity: 'info', ...words, life: NOTIFICATION_LIFE_MS, icon })
  },

  showAchievement(title: string, description: string) {
    const life = ACHIEVEMENT_LIFE_MS
    post({ severity: 'info', summary: title, detail: description, life, styleClass: ACHIEVEMENT_CLASS })
  },
})
