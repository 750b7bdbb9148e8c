import { startDetached } from '../../processes/start-detached.ts'
import type { RecordingDevice } from '../runtime.ts'
import type { DevicePrivacy } from './device-privacy.ts'
import { runProgram } from './run-program.ts'

const STORE = String.raw`Software\Microsoft\Windows\CurrentVersion\CapabilityAccessManager\ConsentStore`
const NAMES = { camera: 'webcam', microphone: 'microphone' } as const satisfies Record<RecordingDevice, string>

/**
 * Windows has three switches: for the whole machine, for this user, and for programs that aren't from its store. Each
 * can refuse.
 */
function switchesOf(device: RecordingDevice) {
  const place = `${STORE}\\${NAMES[device]}`
  return [`HKLM\\${place}`, `HKCU\\${place}`, `HKCU\\${place}\\NonPackaged`]
}

export const devicePrivacy: DevicePrivacy = {
  async deviceAccess(device) {
    const answers = await Promise.all(
      switchesOf(device).map((key) => runProgram('reg.exe', ['query', key, '/v', 'Value'])),
    )
    const says = (word: string) => answers.some(({ ok, output }) => ok && output.trim().endsWith(word))
    if (says('Deny')) return 'denied'
    return says('Allow') ? 'granted' : 'unknown'
  },
  openDevicePrivacy: (device) => startDetached('explorer.exe', [`ms-settings:privacy-${NAMES[device]}`]),
}
