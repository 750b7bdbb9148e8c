/*
 * Keeps the greeting for new members in a table with a single row, and describes a fixed server
 * with its channels. Reading and saving both answer with the stored greeting plus the default
 * text, so a caller can offer to restore it. Shortcodes are replaced before a message is stored,
 * so later reads return the emoji.
 */
import type { Store } from '../data/store.ts'
import { withEmoji } from './emoji.ts'

/** How the bot greets new members of our Discord server. */
interface Welcome {
  enabled: boolean
  /**
   * May be null only while the greeting is off; the route's schema checks this, not the bot.
   */
  channelId: string | null
  message: string
}

const DEFAULT_MESSAGE =
  'Welcome to {server}, {user}! 👋\nYou are member number {member_count}. Say hello, and show us your best thirty seconds.'

/**
 * The number completes the id, so 102 gives 1180400000000000102. It needs three digits to keep all
 * ids equally long.
 */
const channel = (id: number, name: string, category: string | null = null, postable = true) => ({
  id: `1180400000000000${id}`,
  name,
  category,
  postable,
})
const NEWCOMERS = channel(102, 'say-hello', 'Start here')

/** The information about the server that the bot reports. */
export const discordGuild = {
  available: true,
  name: 'Kestova',
  memberCount: 18_342,
  channels: [
    channel(101, 'rules', 'Start here', false),
    NEWCOMERS,
    channel(103, 'news', 'Start here', false),
    channel(110, 'clips-of-the-day', 'Clips'),
    channel(111, 'help-me-trim', 'Clips'),
    channel(120, 'looking-for-group', 'Play together'),
    channel(121, 'pathlume-matches', 'Play together'),
    channel(130, 'bugs'),
    channel(140, 'moderators', 'Team', false),
  ],
}

export function createDiscordBot(store: Store) {
  // Every row gets the same id, so each save replaces the one before.
  const welcomes = store.table<Welcome>(
    'discord-welcome',
    () => 'welcome',
    () => [{ enabled: true, channelId: NEWCOMERS.id, message: DEFAULT_MESSAGE }],
  )
  const view = (welcome: Welcome) => ({ ...welcome, defaultMessage: DEFAULT_MESSAGE })

  return {
    // If the row is gone, the greeting counts as switched off, unlike the sample, which is
    // switched on.
    welcome: () => view(welcomes.get('welcome') ?? { enabled: false, channelId: null, message: DEFAULT_MESSAGE }),
    save: (welcome: Welcome) => view(welcomes.put({ ...welcome, message: withEmoji(welcome.message) })),
  }
}
