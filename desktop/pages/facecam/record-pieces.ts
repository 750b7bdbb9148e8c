interface Piece {
  /** Epoch milliseconds. */
  startedAtMs: number
  durationMs: number
  data: Uint8Array
}

interface PieceListeners {
  pieceMs: number
  onStarted(): void
  /** Resolves when the host has stored the piece. */
  onPiece(piece: Piece): Promise<void>
  onFailed(error: unknown): void
}

/**
 * Ordered by processor load: the second takes three times as much as the first, and VP8 would take five times as much.
 */
const FORMATS = ['video/webm;codecs=h264,opus', 'video/webm;codecs=vp9,opus']
const BITS_PER_SECOND = 2_000_000

interface PieceRecording {
  /** Ends the current piece and hands it over at once. */
  flush(): void
  /** Call it when the camera is gone. Ends after the last piece was handed over. */
  end(): Promise<void>
}

/** Records a camera without gaps, in pieces that can each be played by themselves. */
export function recordPieces(stream: MediaStream, listeners: PieceListeners): PieceRecording {
  const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format)) ?? ''
  let endCurrent: (() => void) | undefined
  let lastPiece = Promise.resolve()
  let next: ReturnType<typeof setTimeout> | undefined
  let hasEnded = false

  function begin() {
    clearTimeout(next)
    if (hasEnded) return
    next = setTimeout(beginOrFail, listeners.pieceMs)
    // If only the microphone was unplugged, the camera is still recorded.
    const live = stream.getTracks().filter(({ readyState }) => readyState === 'live')
    const recorder = new MediaRecorder(new MediaStream(live), { mimeType, videoBitsPerSecond: BITS_PER_SECOND })
    const startedAtMs = Date.now()
    const endBefore = endCurrent ?? listeners.onStarted
    let durationMs = 0
    endCurrent = () => {
      durationMs = Date.now() - startedAtMs
      if (recorder.state !== 'inactive') recorder.stop()
    }
    recorder.addEventListener('start', endBefore)
    recorder.addEventListener('error', (event) => listeners.onFailed((event as ErrorEvent).error))
    async function handOver(data: Blob) {
      durationMs ||= Date.now() - startedAtMs // the recording has ended by itself, because the camera is gone
      const bytes = new Uint8Array(await data.arrayBuffer())
      if (bytes.length > 0) await listeners.onPiece({ startedAtMs, durationMs, data: bytes })
    }
    lastPiece = new Promise((done) => {
      recorder.addEventListener('dataavailable', ({ data }) => void handOver(data).finally(done))
    })
    recorder.start()
  }

  function beginOrFail() {
    try {
      begin()
    } catch (error) {
      listeners.onFailed(error)
    }
  }

  beginOrFail()
  return {
    flush: beginOrFail,
    end() {
      hasEnded = true
      clearTimeout(next)
      endCurrent?.()
      return lastPiece
    },
  }
}
