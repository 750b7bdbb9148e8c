import type { SystemServices } from '../runtime.ts'

export type DevicePrivacy = Pick<SystemServices, 'deviceAccess' | 'openDevicePrivacy'>

/** Linux leaves cameras and microphones to whoever may open their files. */
const noPrivacy: DevicePrivacy = {
  deviceAccess: async () => 'unknown',
  openDevicePrivacy: async () => false,
}

/** What the system's user has decided about cameras and microphones. */
export const findDevicePrivacy = async (): Promise<DevicePrivacy> =>
  process.platform === 'win32' ? (await import('./device-privacy.windows.ts')).devicePrivacy : noPrivacy
