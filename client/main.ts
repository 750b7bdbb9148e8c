import { createApp } from 'vue'
import App from './App.vue'
import { boots } from './boots.ts'
import { loadConfig } from './core/config.ts'
import { createClient, loadBoots, runBoots } from './core/start.ts'
import { getAppI18n, loadCurrentTexts } from './i18n/index.ts'
import { routes } from './routes.ts'
import './style.css'

async function start() {
  const context = createClient(App, routes)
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
