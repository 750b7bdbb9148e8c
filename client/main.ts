import { createApp } from 'vue'
import App from './App.vue'
import { boots } from './boots.ts'
import { isNative } from './core/build.ts'
import { loadConfig } from './core/config.ts'
import { type AppContext, createClient, loadBoots, runBoots } from './core/start.ts'
import { getAppI18n, loadCurrentTexts } from './i18n/index.ts'
import { routes } from './routes.ts'
import './style.css'

const FONTS = ["1em 'Wix Madefor Display Variable'", "1em 'Jersey 10'"]

/** What a browser's first page needs comes beside the code of the start-up, not after it. */
function fetchAhead({ router }: AppContext) {
  if (isNative()) return
  const page: unknown = router.resolve(location.pathname).matched[0]?.components?.['default']
  const loads = [
    () => typeof page === 'function' && page(), // some pages are there from the start
    () => import('./core/session/oidc-manager.ts'),
    ...FONTS.map((font) => () => document.fonts.load(font)),
  ]
  // Whoever really needs it asks again, and says so if it can't be had.
  for (const load of loads)
    Promise.resolve()
      .then(load)
      .catch(() => {})
}

async function start() {
  const context = createClient(App, routes)
  fetchAhead(context)
  const [loaded] = await Promise.all([loadBoots(boots), loadConfig(), loadCurrentTexts()])
  await runBoots(loaded, context)
  context.app.use(context.router)
  context.app.mount('#app')
}

async function showFailure(error: unknown) {
  console.error('Kestova could not start:', error)
  const { default: StartFailure } = await import('./shell/StartFailure.vue')
  await loadCurrentTexts()
  createApp(StartFailure).use(getAppI18n()).mount('#app')
}

start().catch(showFailure)
