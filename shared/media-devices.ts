/** A camera or microphone, as a page's list of media devices names it. Labels are empty until access is given. */
export interface InputDevice {
  deviceId: string
  label: string
}

/*
 * These run inside the pages that record, where nothing else of this file exists: each uses its arguments alone.
 */

/** The wanted camera by its label, else by its id; undefined leaves the choice to the system. */
export const chooseCamera = (
  devices: readonly InputDevice[],
  wanted: { label: string; deviceId: string },
): string | undefined => {
  const usable = devices.filter(({ deviceId }) => deviceId !== '')
  const byLabel = wanted.label === '' ? undefined : usable.find(({ label }) => label === wanted.label)
  const found = byLabel ?? usable.find(({ deviceId }) => deviceId === wanted.deviceId)
  return found?.deviceId
}

/** Whether the page must first open any camera, because only then does it learn what each one is called. */
export const needsLabels = (devices: readonly InputDevice[], wantedLabel: string): boolean =>
  wantedLabel !== '' && devices.length > 0 && devices.every(({ label }) => label === '')

/** The wanted microphone, or one whose name holds the wanted name or is held by it. */
export const chooseMicrophone = (devices: readonly InputDevice[], wantedLabel: string): string | undefined => {
  if (wantedLabel === '') return undefined
  const usable = devices.filter(({ deviceId, label }) => deviceId !== '' && label !== '')
  const found =
    usable.find(({ label }) => label === wantedLabel) ??
    usable.find(({ label }) => label.includes(wantedLabel) || wantedLabel.includes(label))
  return found?.deviceId
}
