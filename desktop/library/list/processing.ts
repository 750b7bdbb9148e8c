import { resolve } from 'node:path'
import { createNews } from '../../../shared/news.ts'
import type { ProcessingStage } from '../../../shared/records/library.ts'

interface ProcessingJob {
  id: string
  stage: ProcessingStage
  startedAtMs: number
  /** Known once the file has a name. */
  filePath?: string
  sourceClipId?: string
}

/** The clips that are still being made, for the list to show as busy. */
export interface ProcessingJobs {
  /** In the order in which they began. */
  list(): readonly ProcessingJob[]
  begin(stage: ProcessingStage, about?: Pick<ProcessingJob, 'filePath' | 'sourceClipId'>): string
  setFile(id: string, filePath: string): void
  end(id: string): void
  /** Runs a task as a job that ends with it, also when it fails. */
  run<T>(
    stage: ProcessingStage,
    about: Pick<ProcessingJob, 'filePath' | 'sourceClipId'>,
    task: (id: string) => Promise<T>,
  ): Promise<T>
  /** Waits until nothing is being made of a file. */
  ended(filePath: string): Promise<void>
  onChange(listener: () => void): () => void
  /** For work that needs the whole machine: does nothing while another such task runs. */
  runExclusive<T>(task: () => Promise<T>): Promise<T | undefined>
}

/** Equal for two ways of writing the same file's path. */
export const sameFileKey = (path: string) =>
  process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path)

export function createProcessingJobs({ now = Date.now }: { now?: () => number } = {}): ProcessingJobs {
  const jobs = new Map<string, ProcessingJob>()
  const changes = createNews((error) => console.warn('[media] a clip processing listener threw', error))
  let counter = 0
  let isExclusiveBusy = false

  const begin: ProcessingJobs['begin'] = (stage, about = {}) => {
    counter += 1
    const id = `processing-${counter}`
    jobs.set(id, { id, stage, startedAtMs: now(), ...about })
    changes.tell()
    return id
  }
  const end = (id: string) => {
    if (jobs.delete(id)) changes.tell()
  }

  return {
    list: () => [...jobs.values()].map((job) => ({ ...job })),
    begin,
    end,
    setFile(id, filePath) {
      const job = jobs.get(id)
      if (!job) return
      jobs.set(id, { ...job, filePath })
      changes.tell()
    },
    async run(stage, about, task) {
      const id = begin(stage, about)
      try {
        return await task(id)
      } finally {
        end(id)
      }
    },
    async ended(filePath) {
      const isBusy = () =>
        [...jobs.values()].some((job) => job.filePath && sameFileKey(job.filePath) === sameFileKey(filePath))
      while (isBusy())
        await new Promise<void>((go) => {
          const stop = changes.listen(() => {
            stop()
            go()
          })
        })
    },
    onChange: changes.listen,
    async runExclusive(task) {
      if (isExclusiveBusy) return undefined
      isExclusiveBusy = true
      try {
        return await task()
      } finally {
        isExclusiveBusy = false
      }
    },
  }
}
