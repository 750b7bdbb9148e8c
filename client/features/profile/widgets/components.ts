import { defineAsyncComponent, type Component } from 'vue'
import type { WidgetKey } from '../../../domain/profiles/widgets.ts'

/** What fills each box; its code comes with the first profile that has it. */
export const widgetComponents: Readonly<Record<WidgetKey, Component>> = {
  LINKS: defineAsyncComponent(() => import('./own/LinksWidget.vue')),
  POSTS: defineAsyncComponent(() => import('./own/PostsWidget.vue')),
  RATINGS: defineAsyncComponent(() => import('./own/RatingsWidget.vue')),
  PLAYLISTS: defineAsyncComponent(() => import('./own/PlaylistsWidget.vue')),
  ACHIEVEMENTS: defineAsyncComponent(() => import('./own/AchievementsWidget.vue')),
  VERIFIED_GAMES: defineAsyncComponent(() => import('./own/VerifiedGamesWidget.vue')),
  DISCORD: defineAsyncComponent(() => import('./platforms/DiscordWidget.vue')),
  TWITCH: defineAsyncComponent(() => import('./platforms/TwitchWidget.vue')),
  YOUTUBE: defineAsyncComponent(() => import('./platforms/YoutubeWidget.vue')),
  STEAM: defineAsyncComponent(() => import('./platforms/SteamWidget.vue')),
  XBOX: defineAsyncComponent(() => import('./platforms/XboxWidget.vue')),
  MINECRAFT: defineAsyncComponent(() => import('./platforms/MinecraftWidget.vue')),
  EPIC_GAMES: defineAsyncComponent(() => import('./platforms/EpicGamesWidget.vue')),
  ROBLOX: defineAsyncComponent(() => import('./platforms/RobloxWidget.vue')),
  ITCHIO: defineAsyncComponent(() => import('./platforms/ItchioWidget.vue')),
}
