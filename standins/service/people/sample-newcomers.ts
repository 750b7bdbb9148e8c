import { chance, pick } from '../data/sample-random.ts'
import { newPlayerSettings, type Player } from './records.ts'
import { idOf } from './samples.ts'

const DAY_MS = 24 * 3_600_000
const SINCE_DAYS = 210

const kinds = 'brave frosty hasty humble jolly lazy lucky mellow misty nimble rusty salty shady sunny wild'.split(' ')
const things = 'badger beetle comet cricket falcon ferret gecko heron lynx magpie marten newt puffin raven stoat toad'
/** Their sign-in methods. One is picked at random, so the more often it stands here, the more players use it. */
const PROVIDERS = ['google', 'google', 'google', 'google', 'discord', 'discord', 'email', 'email', 'github']

/** Players who joined in the last months, more of them each week. They have no friends and no posts yet. */
export const sampleNewcomers = (now: number): Player[] =>
  kinds.flatMap((kind) =>
    things.split(' ').map((thing): Player => {
      const displayName = `${kind}_${thing}`
      const userId = idOf(displayName)
      return {
        userId,
        accountId: `${pick(PROVIDERS, 'signs in', userId)}|${userId}`,
        displayName,
        birthDate: `${1984 + Math.floor(chance('born', userId) * 24)}-04-15`,
        bio: '',
        locale: 'en-US',
        createdAt: new Date(now - chance('joined', userId) ** 1.25 * SINCE_DAYS * DAY_MS).toISOString(),
        staff: false,
        developer: false,
        verified: false,
        userTag: null,
        settings: newPlayerSettings,
        integrations: {},
      }
    }),
  )
