/** Left free for the game and everything else on the disk. */
const LEAST_FREE_BYTES = 2 * 1024 ** 3

/** An automatic clip of this session. */
export interface HeldClip {
  basename: string
  path: string
  score: number
  capturedAtMs: number
}

interface DiskBudgetOptions {
  maxPerSession(): number
  /** Undefined when the disk cannot be asked. */
  freeBytes(): number | undefined
  sessionId(): string | undefined
  /** A text that changes whenever the player edits, titles or uploads the clip; undefined once the clip is gone. */
  playersWorkOn(clip: HeldClip): string | undefined
  remove(clip: HeldClip): Promise<void>
}

type BudgetAnswer = { admitted: true; evict?: HeldClip } | { admitted: false; reason: 'disk-floor' | 'budget' }

/** Bounds what automatic clips leave on the disk in one session of play. Clips that the player asked for don't count. */
export interface DiskBudget {
  admit(score: number): BudgetAnswer
  recorded(clip: HeldClip, evicted?: HeldClip): Promise<void>
  /** The weakest first. */
  held(): readonly HeldClip[]
}

export function createDiskBudget(options: DiskBudgetOptions): DiskBudget {
  let clips: readonly HeldClip[] = []
  const workWhenBooked = new Map<string, string | undefined>()
  let session: { id: string | undefined } | undefined

  function held() {
    const id = options.sessionId()
    if (!session || session.id !== id) {
      session = { id }
      clips = []
      workWhenBooked.clear()
    }
    return clips.toSorted((a, b) => a.score - b.score || a.capturedAtMs - b.capturedAtMs)
  }

  function wasTouched(clip: HeldClip) {
    const work = options.playersWorkOn(clip)
    return work !== undefined && work !== workWhenBooked.get(clip.basename)
  }

  /** The clip that a better one may replace. Clips that the player has worked on are never replaced. */
  const weakestBelow = (score: number) => {
    const weakest = held().find((clip) => !wasTouched(clip))
    return weakest && weakest.score < score ? weakest : undefined
  }

  return {
    admit(score) {
      const count = held().length
      const free = options.freeBytes()
      if (free !== undefined && free < LEAST_FREE_BYTES) return { admitted: false, reason: 'disk-floor' }
      const allowed = options.maxPerSession()
      if (allowed <= 0) return { admitted: false, reason: 'budget' }
      if (count < allowed) return { admitted: true }
      const evict = weakestBelow(score)
      return evict ? { admitted: true, evict } : { admitted: false, reason: 'budget' }
    },
    async recorded(clip, evicted) {
      // The player may have begun to work on it while the new clip was being cut.
      const staysAfterAll = evicted !== undefined && wasTouched(evicted)
      const isFull = held().length >= options.maxPerSession()
      const replacement = isFull ? weakestBelow(clip.score) : undefined
      const leaving = staysAfterAll ? replacement : evicted
      clips = [...clips.filter(({ basename }) => basename !== leaving?.basename), clip]
      workWhenBooked.set(clip.basename, options.playersWorkOn(clip))
      if (!leaving) return
      try {
        await options.remove(leaving)
      } catch (error) {
        console.warn('[auto-capture] could not evict a clip', error)
      }
    },
    held,
  }
}
