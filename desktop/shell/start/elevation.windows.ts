import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { system32 } from '../../processes/system32.windows.ts'
import { commandLine } from '../../runtime/system/registration.windows.ts'
import type { AdministratorRights } from './elevation.ts'

const SCRIPT_DECLINED = 2
/** The number of the error that Windows reports then. */
const REFUSED = 1223

const run = promisify(execFile)
type ExitError = Error & { code?: number | string; stderr?: string }

/** Between single quotes, PowerShell reads everything as text, except single quotes. It takes five characters for one. */
const quoted = (text: string) => `'${text.replace(/['\u2018\u2019\u201A\u201B]/g, '$&$&')}'`

/**
 * Exits with 2 when the user refused, and with 1 for any other reason. PowerShell may drop the error's number, and keep
 * only its text, in the language of Windows.
 */
const relaunchScript = ([program = '', ...args]: readonly string[]) => `
try { Start-Process -FilePath ${quoted(program)} -ArgumentList ${quoted(commandLine(args))} -Verb RunAs -WindowStyle Hidden -ErrorAction Stop; exit 0 }
catch {
  $cause = $_.Exception
  while ($cause) { if ($cause.NativeErrorCode -eq ${REFUSED}) { exit ${SCRIPT_DECLINED} }; $cause = $cause.InnerException }
  $refused = (New-Object ComponentModel.Win32Exception ${REFUSED}).Message
  if ($refused -and $_.Exception.Message.Contains($refused)) { exit ${SCRIPT_DECLINED} }
  [Console]::Error.WriteLine($_.Exception.Message)
  exit 1
}`

export const administratorRights: AdministratorRights = {
  async state() {
    try {
      await run(join(system32, 'fltmc.exe'), [], { windowsHide: true })
      return 'elevated'
    } catch (error) {
      return typeof (error as ExitError).code === 'number' ? 'standard' : 'unknown'
    }
  },
  async start(command) {
    const shell = join(system32, 'WindowsPowerShell', 'v1.0', 'powershell.exe')
    try {
      await run(shell, ['-NoProfile', '-NonInteractive', '-Command', relaunchScript(command)], { windowsHide: true })
      return 'relaunching'
    } catch (error) {
      const { code, message, stderr = '' } = error as ExitError
      if (code === SCRIPT_DECLINED) return 'declined'
      console.warn('[elevation] the elevated relaunch could not be started', code, message, stderr.trim())
      return 'failed'
    }
  },
}
