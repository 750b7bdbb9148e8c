// Provided by the browser's audio thread, in which this file runs.
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void

/** The number of samples that the host processes at a time. */
const CHUNK = 1280

/** Sends the microphone's sound as 16-bit samples. */
class Sampler extends AudioWorkletProcessor {
  private samples = new Int16Array(CHUNK)
  private count = 0

  process([[sound = new Float32Array()] = []]: Float32Array[][]): boolean {
    for (const value of sound) {
      this.samples[this.count++] = Math.max(-1, Math.min(1, value)) * 0x7fff
      if (this.count < CHUNK) continue
      this.port.postMessage(this.samples.buffer, [this.samples.buffer])
      this.samples = new Int16Array(CHUNK)
      this.count = 0
    }
    return true
  }
}
registerProcessor('sampler', Sampler)
