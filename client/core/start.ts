import { createPinia, type Pinia } from 'pinia'
import { createApp, markRaw, type App, type Component } from 'vue'
import type { Router } from 'vue-router'
import './navigation/store-router.ts'
import { offerReload } from './navigation/chunk-recovery.ts'
import type { AppRoute } from './navigation/route-meta.ts'
import { createAppRouter } from './navigation/router.ts'

export interface AppContext {
  app: App
  router: Router
  store: Pinia
}

/** One piece of the start-up. It decides by itself whether it has work on this build. */
export type Boot = (context: AppContext) => void | Promise<void>
/** Loaders by name. The steps run one after the other, in this order. */
export type Boots = Readonly<Record<string, () => Promise<{ default: unknown }>>>

export function createClient(root: Component, routes: readonly AppRoute[]): AppContext {
  const app = createApp(root)
  app.config.errorHandler = (error) => {
    console.error(error)
    offerReload(error)
  }
  const store = createPinia()
  app.use(store)
  const router = markRaw(createAppRouter(routes))
  store.use(() => ({ router }))
  return { app, store, router }
}

/** Loads all at once. One that cannot be loaded is left out; the others still run. */
export async function loadBoots(modules: Boots): Promise<[name: string, boot: Boot][]> {
  const names = Object.keys(modules)
  const loads = await Promise.allSettled(Object.values(modules).map((load) => load()))
  return loads.flatMap((load, index) => {
    const name = names[index] ?? ''
    if (load.status === 'rejected') {
      console.error(`[boot] ${name} could not be loaded:`, load.reason)
      return []
    }
    const boot = load.value.default
    return typeof boot === 'function' ? [[name, boot as Boot] as [string, Boot]] : []
  })
}

export async function runBoots(loaded: readonly (readonly [name: string, boot: Boot])[], context: AppContext) {
  for (const [name, boot] of loaded) {
    try {
      await boot(context)
    } catch (error) {
      console.error(`[boot] ${name} failed:`, error)
    }
  }
}
