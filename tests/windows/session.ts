import { once } from 'node:events'
import { ensureDisplay } from '../display.ts'
import { startWine } from './wine.ts'

const endWindows = () => once(startWine('wineserver', ['--kill']), 'exit')

/** One screen and one Windows session for all flows; nothing of them outlives the run. */
export default async function openSession() {
  await endWindows() // a run that was broken off leaves one behind, without its screen
  const hideDisplay = await ensureDisplay()
  return async () => {
    await endWindows()
    hideDisplay()
  }
}
