import type { Dialogs } from '../../runtime/runtime.ts'

/** Asks a player whose window is out of sight. True restarts now; else the update waits for the program's end. */
export const offerRestart =
  (dialogs: Pick<Dialogs, 'message'>, askPlayer: (end: () => void) => void) =>
  async (version: string): Promise<boolean> => {
    const answer = await dialogs.message({
      type: 'info',
      title: 'Update ready',
      message: `Kestova ${version} is ready to install.`,
      detail: 'Restart to apply it now, or it installs automatically the next time you quit Kestova.',
      buttons: ['Restart now', 'Later'],
      defaultButton: 0,
      cancelButton: 1,
    })
    if (answer === 0) await new Promise<void>(askPlayer)
    return answer === 0
  }
