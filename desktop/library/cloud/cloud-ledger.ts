import { join } from 'node:path'
import { z } from 'zod'
import { findMoved, fingerprint, isSamePrint, type FilePrint } from '../../files/file-print.ts'
import { createJsonFile } from '../../files/json-file.ts'

/** Says that a local file is the copy of a cloud clip. Only screenshots share one. */
export interface CloudLink extends FilePrint {
  cloudClipId: string
  path: string
  /** The account that made the link; rows without one count for every account. */
  owner?: string | undefined
  /** Epoch milliseconds, like `staleSince`. */
  linkedAt?: number | undefined
  /** The file has changed since it was sent: a new upload is owed. */
  staleSince?: number | undefined
}

interface LinkableClip {
  id: string
  filePath: string
  fileSize: number
}

/** Which local file is the copy of which cloud clip, for the signed-in account. Empty while nobody is signed in. */
export interface CloudLedger {
  /** Returns a function that tells later whether the same account is still signed in. */
  watchAccount(): () => boolean
  links(): readonly CloudLink[]
  linkOf(path: string): CloudLink | undefined
  /**
   * `answering` is the `staleSince` that the upload began with. If the file has been marked stale again since, the link
   * stays stale.
   */
  link(path: string, cloudClipId: string, answering?: number): Promise<void>
  /** Notes that the file has changed, in the links of all accounts. */
  markStale(path: string): Promise<void>
  /** The owed uploads, the oldest first. */
  staleLinks(): readonly CloudLink[]
  unlink(...paths: readonly string[]): Promise<void>
  /** Drops the links to clips that the service no longer has, except links that were made after `sinceMs`. */
  prune(knownCloudIds: ReadonlySet<string>, sinceMs: number): Promise<void>
  /** Moves the links of all accounts to the files' new paths. The map has the new path for each old one. */
  move(paths: ReadonlyMap<string, string>): Promise<void>
  /** Corrects the paths of renamed files, once `match` has found them. */
  follow(cloudIds: ReadonlyMap<string, string>, clips: readonly LinkableClip[]): Promise<void>
  /** Cloud ids by clip id: by path first, then by equal size and time, which finds renamed files. */
  match(clips: readonly LinkableClip[]): Map<string, string>
}

const SCREENSHOT = /\.png$/i

const row = z.object({
  cloudClipId: z.string(),
  path: z.string(),
  size: z.number(),
  mtimeMs: z.number(),
  owner: z.string().optional(),
  linkedAt: z.number().optional().catch(undefined),
  staleSince: z.number().optional().catch(undefined),
})

export function fileChangedSince(path: string, link: CloudLink): boolean {
  const now = fingerprint(path)
  return now !== undefined && !isSamePrint(now, link)
}

export function createCloudLedger({
  userData,
  accountKey,
  now = Date.now,
}: {
  userData: string
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  now?: () => number
}): CloudLedger {
  const file = createJsonFile<readonly CloudLink[]>({
    path: join(userData, 'cloud-clip-links.json'),
    parse: (stored) =>
      z
        .array(z.unknown())
        .parse(stored)
        .flatMap((value) => row.safeParse(value).data ?? []),
    empty: () => [],
    warn: (message, error, during) => console.warn(`[media] failed to ${during} the cloud links:`, message, error),
  })

  function links() {
    const account = accountKey()
    return account ? file.current.filter(({ owner }) => owner === undefined || owner === account) : []
  }

  /** Rewrites the account's rows; those of other accounts stay. */
  async function change(edit: (links: readonly CloudLink[]) => readonly CloudLink[]) {
    const owner = accountKey()
    if (!owner) return
    const isOwn = (link: CloudLink) => link.owner === undefined || link.owner === owner
    await file.update((all) => [
      ...all.filter((link) => !isOwn(link)),
      ...edit(all.filter(isOwn)).map((link) => ({ ...link, owner })),
    ])
  }

  const linkOf = (path: string) => links().find((link) => link.path === path)

  return {
    watchAccount() {
      const account = accountKey()
      return () => accountKey() === account
    },
    links,
    linkOf,
    async link(path, cloudClipId, answering) {
      const print = fingerprint(path)
      if (!print) return
      await change((own) => {
        if (answering !== undefined && !own.some((link) => link.path === path && link.staleSince === answering))
          return own
        // A clip's copy follows its edits, so it belongs to one file. Equal screenshots share theirs.
        const isReplaced = (link: CloudLink) =>
          link.path === path || (link.cloudClipId === cloudClipId && !SCREENSHOT.test(path))
        return [...own.filter((link) => !isReplaced(link)), { cloudClipId, path, ...print, linkedAt: now() }]
      })
    },
    async markStale(path) {
      if (!file.current.some((link) => link.path === path)) return
      const print = fingerprint(path)
      await file.update((all) =>
        all.map((link) =>
          // Always later than the last mark: an upload that began before this edit must not settle it.
          link.path === path ? { ...link, ...print, staleSince: Math.max(now(), (link.staleSince ?? 0) + 1) } : link,
        ),
      )
    },
    staleLinks: () =>
      links()
        .filter(({ staleSince }) => staleSince !== undefined)
        .toSorted((a, b) => (a.staleSince ?? 0) - (b.staleSince ?? 0)),
    async unlink(...paths) {
      const gone = new Set(paths)
      const stays = ({ path }: CloudLink) => !gone.has(path)
      if (!links().every(stays)) await change((own) => own.filter(stays))
    },
    async prune(knownCloudIds, sinceMs) {
      const stays = (link: CloudLink) => knownCloudIds.has(link.cloudClipId) || (link.linkedAt ?? 0) >= sinceMs
      if (!links().every(stays)) await change((own) => own.filter(stays))
    },
    async move(paths) {
      if (!file.current.some(({ path }) => paths.has(path))) return
      await file.update((all) => all.map((link) => ({ ...link, path: paths.get(link.path) ?? link.path })))
    },
    async follow(cloudIds, clips) {
      const pathOf = new Map(
        clips.flatMap(({ id, filePath }) => {
          const cloudClipId = cloudIds.get(id)
          return cloudClipId ? [[cloudClipId, filePath] as const] : []
        }),
      )
      const moved = (link: CloudLink) => {
        const path = pathOf.get(link.cloudClipId)
        return path !== undefined && path !== link.path ? path : undefined
      }
      if (!links().some(moved)) return
      await change((own) =>
        own.map((link) => {
          const path = moved(link)
          return path ? { ...link, path, ...fingerprint(path) } : link
        }),
      )
    },
    match(clips) {
      const found = new Map<string, string>()
      const left = new Map(
        links()
          .filter(({ path }) => !SCREENSHOT.test(path))
          .map((link) => [link.path, link]),
      )
      for (const { id, filePath } of clips) {
        const link = left.get(filePath)
        if (link) found.set(id, link.cloudClipId)
        left.delete(filePath)
      }
      const others = clips.filter(({ id }) => !found.has(id))
      const moved = findMoved(
        [...left.values()],
        others.map(({ filePath, fileSize }) => ({ path: filePath, size: fileSize })),
      )
      for (const { id, filePath } of others) {
        const link = moved.get(filePath)
        if (link) found.set(id, link.cloudClipId)
      }
      return found
    },
  }
}
