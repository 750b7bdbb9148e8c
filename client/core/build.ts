import type { ElectronApi } from '../../shared/bridge/index.ts'
import type { PhoneRuntime } from './phone/runtime.ts'

declare global {
  interface Window {
    electronAPI?: ElectronApi
    kestovaPhone?: PhoneRuntime
  }
}

/** The way to the machine; only the desktop build has it. */
export const getBridge = (): ElectronApi | undefined => window.electronAPI
/** The phone's own abilities; only the phone build has them. */
export const getPhone = (): PhoneRuntime | undefined => window.kestovaPhone

/** Whether this machine can record games. Only then does the bridge have the operations for that. */
export const recorderAvailable = () => getBridge()?.obs !== undefined

export const isDesktop = () => getBridge() !== undefined
export const isPhone = () => getPhone() !== undefined
export const isNative = () => isDesktop() || isPhone()
