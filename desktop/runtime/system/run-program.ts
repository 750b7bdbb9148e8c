import { spawn } from 'node:child_process'

export interface ProgramResult {
  ok: boolean
  output: string
}

/** Runs a helper program of the system to its end. Arguments go to it as they are, never through a shell. */
export function runProgram(
  program: string,
  args: readonly string[],
  { input, timeoutMs = 15_000 }: { input?: string; timeoutMs?: number } = {},
): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      stdio: [input === undefined ? 'ignore' : 'pipe', 'pipe', 'ignore'],
      timeout: timeoutMs,
      windowsHide: true,
    })
    let output = ''
    child.stdout?.setEncoding('utf8').on('data', (text: string) => (output += text))
    child.stdin?.on('error', () => {}).end(input)
    child.once('error', () => resolve({ ok: false, output }))
    child.once('close', (code) => resolve({ ok: code === 0, output }))
  })
}
