import { once } from 'node:events'
import { ensureDisplay } from '../display.ts'
import { startWine } from './wine.ts'

/** One screen and one Windows session for all flows; nothing of them outlives the run. */
export default async function openSession() {
  const hideDisplay = await ensureDisplay()
  return async () => {
    await once(startWine('wineserver', ['--kill']), 'exit')
    hideDisplay()
  }
}
