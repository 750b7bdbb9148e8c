/*
 * Assigns every widget key a component whose code is fetched on demand, with a skeleton in its
 * place meanwhile. The `Record` type makes the compiler demand an entry for each key, so a new
 * widget can't be left out here.
 */
import { defineAsyncComponent, h, type Component } from 'vue'
import type { WidgetKey } from '../../../domain/profiles/widgets.ts'
import KestovaSkeleton from '../../../widgets/KestovaSkeleton.vue'

const loadingComponent = () => h(KestovaSkeleton, { class: 'h-32 rounded-inner' })
/**
 * Vue waits 200 ms by default before it shows a loading component. With a delay of 0, the box has
 * its height from the start and isn't empty first.
 */
const boxOf = (loader: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({ loader, loadingComponent, delay: 0 })

/** The content of each box. Its code is loaded with the first profile that has the box. */
export const widgetComponents: Readonly<Record<WidgetKey, Component>> = {
  LINKS: boxOf(() => import('./own/LinksWidget.vue')),
  POSTS: boxOf(() => import('./own/PostsWidget.vue')),
  RATINGS: boxOf(() => import('./own/RatingsWidget.vue')),
  PLAYLISTS: boxOf(() => import('./own/PlaylistsWidget.vue')),
  ACHIEVEMENTS: boxOf(() => import('./own/AchievementsWidget.vue')),
  VERIFIED_GAMES: boxOf(() => import('./own/VerifiedGamesWidget.vue')),
  DISCORD: boxOf(() => import('./platforms/DiscordWidget.vue')),
  TWITCH: boxOf(() => import('./platforms/TwitchWidget.vue')),
  YOUTUBE: boxOf(() => import('./platforms/YoutubeWidget.vue')),
  STEAM: boxOf(() => import('./platforms/SteamWidget.vue')),
  XBOX: boxOf(() => import('./platforms/XboxWidget.vue')),
  MINECRAFT: boxOf(() => import('./platforms/MinecraftWidget.vue')),
  EPIC_GAMES: boxOf(() => import('./platforms/EpicGamesWidget.vue')),
  ROBLOX: boxOf(() => import('./platforms/RobloxWidget.vue')),
  ITCHIO: boxOf(() => import('./platforms/ItchioWidget.vue')),
}
