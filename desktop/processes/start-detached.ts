import { spawn } from 'node:child_process'

/** Starts a program of the user's own, which outlives this one; answers whether it started. */
export function startDetached(program: string, args: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    // Without `windowsHide`: on Windows it hides the program's first window, too.
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    child.once('error', () => resolve(false))
    child.once('spawn', () => {
      child.unref()
      resolve(true)
    })
  })
}
