import type { Dialogs } from '../../runtime/runtime.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'

/** Asks a player whose window is out of sight. True restarts now; else the update waits for the program's end. */
export const offerRestart =
  (dialogs: Pick<Dialogs, 'message'>, texts: () => Pick<SystemTexts, 'update'>) =>
  async (version: string): Promise<boolean> => {
    const { title, message, detail, restart, later } = texts().update
    const answer = await dialogs.message({
      type: 'info',
      title,
      message: message.replace('{version}', version),
      detail,
      buttons: [restart, later],
      defaultButton: 0,
      cancelButton: 1,
    })
    return answer === 0
  }
