export { default as KestovaToastContent } from './KestovaToastContent.vue'
export { default as KestovaToastHost } from './KestovaToastHost.vue'
export { toastBus, type ToastAction, type ToastMessage } from './toast-bus.ts'
export { useKestovaToast } from './use-kestova-toast.ts'
