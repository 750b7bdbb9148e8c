import { once } from 'node:events'
import { ensureDisplay } from '../display.ts'
import { startWine } from './wine.ts'

const endWindows = () => once(startWine('wineserver', ['--kill']), 'exit')

/** Starts one screen and one Windows session for all flows, and ends them after the run. */
export default async function openSession() {
  await endWindows() // an interrupted run leaves one behind, without its screen
  const hideDisplay = await ensureDisplay()
  return async () => {
    await endWindows()
    hideDisplay()
  }
}
