/*
 * Gives every component's template the service client as `$api` and the browser's fetch as
 * `$http`, with types for both.
 */
import { api, type HttpClient } from '../service/http.ts'
import type { AppContext } from '../start.ts'

declare module 'vue' {
  interface ComponentCustomProperties {
    $api: HttpClient
    $http: typeof fetch
  }
}

export default function apiClient({ app }: AppContext) {
  app.config.globalProperties.$api = api
  // Wrapped, because browsers refuse a fetch that is called as a method of another object.
  app.config.globalProperties.$http = (...request) => fetch(...request)
}
