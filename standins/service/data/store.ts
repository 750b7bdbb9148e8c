import type { RefreshRecord } from '../sign-in/grants.ts'
import { sampleClips, samplePosts } from './clips.ts'
import { sampleNotifications } from './notifications.ts'
import { idOf, sampleAccounts, sampleFollows, samplePlayers } from './players.ts'
import type * as Records from './records.ts'
import { createTable, makeFolder, type Table } from './table.ts'

export type Store = ReturnType<typeof createStore>

/** Everything that players change, one file a topic. */
export function createStore({ folder, now }: { folder: string; now: () => number }) {
  makeFolder(folder)
  const table = <Row>(name: string, idOfRow: (row: Row) => string, samples: () => readonly Row[] = () => []) =>
    createTable<Row>({ folder, name, idOf: idOfRow, samples })

  const tables = {
    accounts: table<Records.Account>('accounts', (row) => row.accountId, sampleAccounts),
    refreshTokens: table<RefreshRecord>('refresh-tokens', (row) => row.hash),
    players: table<Records.Player>('players', (row) => row.userId, samplePlayers),
    follows: table<Records.Follow>('follows', (row) => `${row.followerId} ${row.followedId}`, sampleFollows),
    blocks: table<Records.Block>('blocks', (row) => `${row.blockerId} ${row.blockedId}`),
    posts: table<Records.Post>(
      'posts',
      (row) => row.postId,
      () => samplePosts(now()),
    ),
    clips: table<Records.CloudClip>(
      'cloud-clips',
      (row) => row.cloudClipId,
      () => sampleClips(now()),
    ),
    uploads: table<Records.Upload>('uploads', (row) => row.uploadId),
    notifications: table<Records.Notification>(
      'notifications',
      (row) => row.id,
      () => sampleNotifications(now()),
    ),
    preferences: table<Records.NotificationPreference>(
      'notification-preferences',
      (row) => `${row.userId} ${row.type}`,
    ),
    devices: table<{ token: string; userId: string; platform: string }>('devices', (row) => row.token),
    achievements: table<Records.EarnedAchievement>(
      'achievements',
      (row) => `${row.userId} ${row.code}`,
      () => [
        {
          userId: idOf('mirelle'),
          code: 'FRIEND_OF_A_FRIEND',
          earnedAt: new Date(now() - 28 * 3_600_000).toISOString(),
          showcased: true,
        },
      ],
    ),
    progress: table<Records.Progress>('achievement-progress', (row) => row.userId),
    fonts: table<Records.Font>('fonts', (row) => row.id),
    reports: table<Records.Report>('reports', (row) => row.id),
    nowPlaying: table<{ userId: string; externalGameId: string; startedAt: string; seenAt: string }>(
      'now-playing',
      (row) => row.userId,
    ),
    applications: table<{ userId: string; createdAt: string }>('creator-applications', (row) => row.userId),
    streamSessions: table<Records.StreamSession>(
      'stream-sessions',
      (row) => row.sessionId,
      () => [
        {
          sessionId: 'stream-1',
          ownerId: idOf('mirelle'),
          markerSyncStatus: 'SYNCED',
          moments: [
            { externalId: 'moment-1', offsetMs: 42_000, source: 'GEP', kind: 'kill', label: null },
            { externalId: 'moment-2', offsetMs: 95_500, source: 'TWITCH_MARKER', kind: 'marker', label: 'the jump' },
            { externalId: 'moment-3', offsetMs: 131_200, source: 'SOCIAL', kind: 'laughter', label: null },
          ],
        },
      ],
    ),
    config: table<{ key: string; value: string }>(
      'config',
      (row) => row.key,
      () => [
        { key: 'FRONTEND_VERSION', value: '3.0.0' },
        { key: 'PROMO_MESSAGE', value: '' },
      ],
    ),
  }
  const all: readonly Pick<Table<unknown>, 'reset' | 'flush'>[] = Object.values(tables)

  return {
    ...tables,
    reset: () => all.forEach((each) => each.reset()),
    flush: () => all.forEach((each) => each.flush()),
  }
}
