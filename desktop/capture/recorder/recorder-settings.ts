/** The settings that the recorder reads. It asks again each time, as they may change. */
export interface RecorderSettings {
  get(name: 'clippingEnabled' | 'recordMicrophoneAudio'): boolean
  get(name: 'clipLengthSeconds' | 'captureHeight' | 'videoBitrateKbps'): number
  get(name: 'videoEncoder'): string
  get(name: 'microphoneDeviceId'): string | undefined
  /** "screen" records a monitor, whatever the game does. */
  get(name: 'captureSourceMode'): 'auto' | 'screen'
}
