import type { Router } from 'vue-router'

declare module 'pinia' {
  interface PiniaCustomProperties {
    /** Every store can navigate without importing the router. */
    router: Router
  }
}
