/*
 * Wires the whole service together: it creates every topic once, hands each the others that it
 * needs, and collects the routes of all of them. `createTopics` starts from the ground that the
 * caller provides and returns it along with the topics as one object, whose type is `Service`.
 * `allRoutes` then passes that object to the route makers. The topics share one store and one
 * clock. Where two topics need each other, the earlier one gets a callback that reaches the later
 * one when it is called, so such callbacks must not run while the topics are still being created.
 */
import { createAchievements } from './achievements/achievements.ts'
import { achievementRoutes } from './achievements/routes.ts'
import { createActivities } from './activities/activities.ts'
import { bracketRoutes } from './activities/bracket-routes.ts'
import { activityRoutes } from './activities/routes.ts'
import { createAnalytics } from './analytics/analytics.ts'
import { createOverwolfStats } from './analytics/overwolf-stats.ts'
import { analyticsRoutes } from './analytics/routes.ts'
import { createArticles } from './blog/articles.ts'
import { articleRoutes } from './blog/routes.ts'
import { browseRoutes } from './browse/routes.ts'
import { createCareers } from './careers/careers.ts'
import { careerRoutes } from './careers/routes.ts'
import { createBatchJobs } from './catalogue-work/batch-jobs.ts'
import { createCatalogueTasks } from './catalogue-work/catalogue-tasks.ts'
import { createGameMarks } from './catalogue-work/game-marks.ts'
import { catalogueWorkRoutes } from './catalogue-work/routes.ts'
import { createClips } from './clips/clips.ts'
import { clipRoutes } from './clips/routes.ts'
import { clipSharingRoutes } from './clips/sharing-routes.ts'
import { createComments } from './comments/comments.ts'
import { commentRoutes } from './comments/routes.ts'
import { openConfig } from './config/config.ts'
import { configRoutes } from './config/routes.ts'
import { createUpdateLog } from './config/update-log.ts'
import { createBroadcasts } from './creators/broadcasts.ts'
import { createCreators } from './creators/creators.ts'
import { creatorRoutes } from './creators/routes.ts'
import { createSignupCodes } from './creators/signup-codes.ts'
import { creatorStaffRoutes } from './creators/staff-routes.ts'
import { createDailyCounts } from './data/daily-counts.ts'
import type { Store } from './data/store.ts'
import { createDiscordBot } from './discord/discord-bot.ts'
import { discordRoutes } from './discord/routes.ts'
import { createFeed } from './feed/feed.ts'
import { feedRoutes } from './feed/routes.ts'
import { createFonts } from './fonts/fonts.ts'
import { fontRoutes } from './fonts/routes.ts'
import { createGameClaims } from './game-claims/game-claims.ts'
import { gameClaimRoutes } from './game-claims/routes.ts'
import { createGameIcons } from './game-icons/game-icons.ts'
import { gameIconRoutes } from './game-icons/routes.ts'
import { createGameTitles } from './game-titles/game-titles.ts'
import { gameTitleRoutes } from './game-titles/routes.ts'
import { priceRoutes } from './games/price-routes.ts'
import { gameRoutes } from './games/routes.ts'
import { gifRoutes } from './gifs/routes.ts'
import type { Route } from './http/router.ts'
import { createIntegrations } from './integrations/integrations.ts'
import { integrationRoutes } from './integrations/routes.ts'
import { linkPreviewRoutes } from './link-previews/routes.ts'
import { createAccountEmail } from './mail/account-email.ts'
import { createCirculars } from './mail/circulars.ts'
import { createMailbox } from './mail/mailbox.ts'
import { mailRoutes } from './mail/routes.ts'
import { mailStaffRoutes } from './mail/staff-routes.ts'
import type { ClipMedia } from './media/clip-media.ts'
import { descriptionRoutes } from './media/description-routes.ts'
import type { Files } from './media/files.ts'
import type { Films } from './media/films.ts'
import type { MediaTool } from './media/media-tool.ts'
import type { ShownMedia } from './media/shown-media.ts'
import { createUploads } from './media/uploads.ts'
import type { JobCounts } from './metrics/job-counts.ts'
import { metricsRoutes } from './metrics/routes.ts'
import type { Traffic } from './metrics/traffic.ts'
import { createContentReports } from './moderation/content-reports.ts'
import { contentSafetyRoutes } from './moderation/content-safety-routes.ts'
import { createModerationLog } from './moderation/moderation-log.ts'
import { moderationRoutes } from './moderation/moderation-routes.ts'
import { contentReportRoutes } from './moderation/routes.ts'
import { createSanctions } from './moderation/sanctions.ts'
import { createTargets, type Targets } from './moderation/targets.ts'
import { createDigests } from './news/digests.ts'
import { newsRoutes } from './news/routes.ts'
import { createEventStreams } from './notifications/events.ts'
import { createNotifications, type Notifications } from './notifications/notifications.ts'
import { createPreferences } from './notifications/preferences.ts'
import { notificationRoutes } from './notifications/routes.ts'
import { createPathlume } from './pathlume/pathlume.ts'
import { pathlumeRoutes } from './pathlume/routes.ts'
import { followRoutes } from './people/follow-routes.ts'
import { createFollows } from './people/follows.ts'
import { createPeople, type People } from './people/people.ts'
import { userRoutes } from './people/routes.ts'
import { staffUserRoutes } from './people/staff-routes.ts'
import { underThirteenRoutes } from './people/under-thirteen-routes.ts'
import { createPlaylists } from './playlists/playlists.ts'
import { playlistRoutes } from './playlists/routes.ts'
import { createPosts } from './posts/posts.ts'
import { publishingRoutes } from './posts/publishing-routes.ts'
import type { Post } from './posts/records.ts'
import { postRoutes } from './posts/routes.ts'
import { staffClipRoutes } from './posts/staff-clip-routes.ts'
import { layoutRoutes } from './profiles/layout-routes.ts'
import { linkRoutes } from './profiles/link-routes.ts'
import { createProfiles } from './profiles/profiles.ts'
import { profileRoutes } from './profiles/routes.ts'
import { themeRoutes } from './profiles/theme-routes.ts'
import { walletRoutes } from './profiles/wallet-routes.ts'
import { createRenderQuotes } from './renders/quotes.ts'
import { createRenders } from './renders/renders.ts'
import { renderRoutes } from './renders/routes.ts'
import { clipFailureRoutes } from './reports/clip-failure-routes.ts'
import { createClipFailures } from './reports/clip-failures.ts'
import { reportRoutes } from './reports/routes.ts'
import { createReviews } from './reviews/reviews.ts'
import { reviewRoutes } from './reviews/routes.ts'
import { searchRoutes } from './search/routes.ts'
import { openAccounts } from './sign-in/accounts.ts'
import { createGrants } from './sign-in/grants.ts'
import { signInRoutes } from './sign-in/provider.ts'
import type { Tokens } from './sign-in/tokens.ts'
import { landingRoutes } from './site/landing-routes.ts'
import { releaseRoutes } from './site/release-routes.ts'
import { siteRoutes } from './site/routes.ts'
import { socialScanRoutes } from './social-scans/routes.ts'
import { createLiveStreams } from './streams/live-streams.ts'
import { streamRoutes } from './streams/routes.ts'
import { kestovaSoundRoutes } from './style-assets/kestova-sound-routes.ts'
import { createKestovaSounds } from './style-assets/kestova-sounds.ts'
import { styleAssetRoutes } from './style-assets/routes.ts'
import { createStyleAssets } from './style-assets/style-assets.ts'
import { stylePackRoutes } from './style-packs/routes.ts'
import { createStylePacks } from './style-packs/style-packs.ts'

/** What every topic may use. */
interface Ground {
  readonly url: string
  /**
   * Passed on with the rest of the ground. `createTopics` reads none of these settings itself, so
   * they matter to the code that receives the finished service.
   */
  readonly settings: {
    tokenSeconds: number
    newAccountsHaveProfile: boolean
    siteOrigins: readonly string[]
    clientFolder: string
    /** The status that new posts get; see controls.ts. */
    newPostStatus?: Post['status']
    /** Makes the feed incomplete or empty; see controls.ts. */
    degradedFeed?: 'part' | 'empty' | undefined
  }
  /**
   * The current time in milliseconds, on the same scale as `Date.parse`. Code that takes its time
   * from here instead of `Date.now()` follows whatever clock the caller supplies.
   */
  readonly now: () => number
  /** The folder of everything that the service stores. */
  readonly folder: string
  /**
   * One store for all topics. Those that receive it work on the same records.
   */
  readonly store: Store
  /**
   * Also brings routes of its own, which `allRoutes` adds to the list without a route maker.
   */
  readonly files: Files
  /**
   * Within `createTopics` only `whenMade` is used, for the style packs.
   */
  readonly films: Films
  /**
   * Called `tool` below, and shared by the sounds, style assets, renders and style packs.
   */
  readonly mediaTool: MediaTool
  /**
   * No topic here takes this one. It reaches the routes as part of the returned service.
   */
  readonly mediaJobs: JobCounts
  /**
   * Like `mediaJobs`, it is only passed through to the routes.
   */
  readonly traffic: Traffic
  readonly clipMedia: ClipMedia
  /**
   * Style assets and uploads must get the same instance, so both take it from here.
   */
  readonly shownMedia: ShownMedia
  readonly tokens: Tokens
}

/** All topics, as the routes use them. */
export type Service = ReturnType<typeof createTopics>

/** Creates the topics. Each comes after those that it uses itself. */
export function createTopics(ground: Ground) {
  // Only the parts that several topics need get a short name. The rest is read from `ground` where
  // it is used.
  const { store, files, mediaTool: tool, shownMedia, now } = ground
  // Notifications and account email both take this instance, so they share one set of counts.
  const dailyCounts = createDailyCounts({ store, now })
  // Follows and people need each other. The arrow function reads `people` only when it is called.
  // Calling it inside `createFollows` would throw, because the constant on the next line has no
  // value yet.
  const follows = createFollows({ store, now, settingsOf: (userId) => people.settingsOf(userId) })
  // The written type lets the callback above mention `people` without the compiler having to infer
  // it from an initializer that takes `follows`.
  const people: People = createPeople({ store, files, follows, now })
  // Must come before the integrations and the profiles, which both take it.
  const liveStreams = createLiveStreams({ store, files, people })
  const integrations = createIntegrations({ files, liveStreams, now })
  // Comes after follows, live streams and integrations because it takes all three. Achievements
  // need the profiles in turn.
  const profiles = createProfiles({ store, files, people, follows, liveStreams, integrations, now })
  // One instance for everything that can be reported. Clips, posts, comments, playlists, reviews,
  // articles, activities and style packs all receive it, so it must be created before them.
  const contentReports = createContentReports({ store, now })
  const clips = createClips({ store, files, contentReports })
  // Created before the notifications, although removing posts must withdraw the notices about
  // them. The callback bridges that gap.
  const posts = createPosts({
    store,
    people,
    contentReports,
    // `notifications` is a constant further down, so this may run only after `createTopics` has
    // got that far. It takes a list of ids, so one call can cover several posts.
    onRemoved: (postIds) => notifications.withdraw('POST', postIds),
    now,
  })
  const comments = createComments({
    store,
    people,
    contentReports,
    // The same arrangement as for posts, with the type that marks comments.
    onRemoved: (commentIds) => notifications.withdraw('COMMENT', commentIds),
  })
  const playlists = createPlaylists({ store, people, contentReports, now })
  const reviews = createReviews({ store, people, contentReports })
  const articles = createArticles({ store, contentReports, now })
  // Given to the notifications and also returned, so that routes reach the same streams that the
  // notifications were given.
  const events = createEventStreams()
  // Shared by notifications, creators, circulars and account email, so their mail ends up in one
  // place.
  const mailbox = createMailbox({ store, now })
  // Notifications and circulars take the same preferences, so a player's choices apply to both
  // from one source.
  const preferences = createPreferences(store)
  // The type is written out because posts and comments refer to this constant before it is
  // created, and `maySee` refers to targets, which come later still.
  const notifications: Notifications = createNotifications({
    store,
    events,
    people,
    preferences,
    mailbox,
    dailyCounts,
    // Targets can't be created first: they need activities, and activities need notifications. The
    // callback breaks that circle by looking `targets` up when it is called. It also unpacks the
    // target's type and id into separate arguments.
    maySee: (player, { type, id }) => targets.isOpenTo(player, type, id),
    now,
  })
  // Needs finished notifications, so it can't move up to the other kinds of content.
  const activities = createActivities({ store, people, contentReports, notifications, now })
  // Draws on posts, follows and profiles, and so has to follow all of them. Pathlume takes the
  // result below.
  const achievements = createAchievements({ store, notifications, follows, posts, profiles, now })
  // Comes before the creators, who take it. Both are also returned for the routes.
  const signupCodes = createSignupCodes({ store, people, now })
  // Its `storageBytes` is handed to the uploads below, so uploads depend on creators through that
  // one member.
  const creators = createCreators({ store, people, signupCodes, mailbox, notifications, now })
  // Broadcasts and the update log both receive this instance.
  const circulars = createCirculars({ store, people, preferences, mailbox })
  const fonts = createFonts(store)
  // Must exist before the style assets, which take it.
  const kestovaSounds = createKestovaSounds({ store, files, tool })
  // Renders and style packs both build on the style assets, so this comes before them.
  const styleAssets = createStyleAssets({ store, files, tool, shownMedia, kestovaSounds, now })
  // The one topic that gets the storage folder itself besides `files`. Style packs and render
  // quotes take the finished renders.
  const renders = createRenders({ folder: ground.folder, store, files, tool, fonts, styleAssets, notifications, now })
  // Comes after renders and style assets, which it takes. Analytics and targets need it in turn.
  const stylePacks = createStylePacks({
    store,
    files,
    tool,
    people,
    renders,
    styleAssets,
    contentReports,
    whenFilmMade: ground.films.whenMade,
    now,
  })
  // Gets the clock but no store. The same instance goes to the analytics and into the service, so
  // both see the same figures.
  const overwolfStats = createOverwolfStats({ now })
  // Shared by catalogue tasks and batch jobs, so a mark made through one is there for the other.
  const gameMarks = createGameMarks({ store })
  const gameTitles = createGameTitles({ store })
  // Comes after every kind of content that it takes. From here on, the `maySee` callback of the
  // notifications can work. A new kind of content that notifications may point to has to be passed
  // in here as well.
  const targets: Targets = createTargets({
    posts,
    comments,
    playlists,
    reviews,
    activities,
    articles,
    stylePacks,
    styleAssets,
    clips,
    people,
  })
  // The ground is spread first, so a topic of the same name would replace its entry. Topics
  // created directly in this object have no constant, which means that no other topic can take
  // them. Give one a constant above before passing it on.
  return {
    ...ground,
    dailyCounts,
    overwolfStats,
    analytics: createAnalytics({ people, posts, comments, follows, clips, stylePacks, overwolfStats, now }),
    accounts: openAccounts(store),
    grants: createGrants({ store, now }),
    follows,
    people,
    clips,
    posts,
    comments,
    playlists,
    reviews,
    activities,
    articles,
    careers: createCareers({ store, files, now }),
    news: createDigests({ store, files, playlists, now }),
    contentReports,
    sanctions: createSanctions({ store, now }),
    moderationLog: createModerationLog({ store, people, now }),
    targets,
    feed: createFeed({ store, posts, follows }),
    liveStreams,
    integrations,
    profiles,
    uploads: createUploads({
      store,
      files,
      clips,
      posts,
      shownMedia,
      storageBytes: creators.storageBytes,
      now,
    }),
    events,
    mailbox,
    accountEmail: createAccountEmail({ store, people, mailbox, notifications, dailyCounts, now }),
    preferences,
    notifications,
    gameClaims: createGameClaims({ store, people, notifications, now }),
    gameIcons: createGameIcons({ store, files, now }),
    gameMarks,
    gameTitles,
    catalogueTasks: createCatalogueTasks({ store, gameMarks, gameTitles, now }),
    batchJobs: createBatchJobs({ store, gameMarks, now }),
    signupCodes,
    creators,
    circulars,
    broadcasts: createBroadcasts({ store, people, creators, circulars, now }),
    updateLog: createUpdateLog({ store, people, circulars }),
    discordBot: createDiscordBot(store),
    fonts,
    kestovaSounds,
    styleAssets,
    stylePacks,
    renders,
    renderQuotes: createRenderQuotes({ store, renders, notifications }),
    achievements,
    pathlume: createPathlume({ store, follows, notifications, achievements, now }),
    clipFailures: createClipFailures({ store, now }),
    config: openConfig(store),
  }
}

/** The order doesn't matter: the router finds the route that fits a path best. */
export const allRoutes = (service: Service): Route[] => [
  ...achievementRoutes(service),
  ...activityRoutes(service),
  ...articleRoutes(service),
  ...analyticsRoutes(service),
  ...bracketRoutes(service),
  ...browseRoutes(service),
  ...careerRoutes(service),
  ...clipFailureRoutes(service),
  ...catalogueWorkRoutes(service),
  ...clipRoutes(service),
  ...clipSharingRoutes(service),
  ...commentRoutes(service),
  ...configRoutes(service),
  ...contentReportRoutes(service),
  ...contentSafetyRoutes(service),
  ...creatorRoutes(service),
  ...creatorStaffRoutes(service),
  ...descriptionRoutes(service),
  ...discordRoutes(service),
  ...feedRoutes(service),
  ...service.files.routes,
  ...followRoutes(service),
  ...fontRoutes(service),
  ...gameClaimRoutes(service),
  ...gameIconRoutes(service),
  ...gameRoutes(service),
  ...gameTitleRoutes(service),
  ...gifRoutes(service),
  ...integrationRoutes(service),
  ...kestovaSoundRoutes(service),
  ...landingRoutes(service),
  ...layoutRoutes(service),
  ...linkPreviewRoutes(service),
  ...linkRoutes(service),
  ...mailRoutes(service),
  ...mailStaffRoutes(service),
  ...metricsRoutes(service),
  ...moderationRoutes(service),
  ...newsRoutes(service),
  ...notificationRoutes(service),
  ...pathlumeRoutes(service),
  ...playlistRoutes(service),
  ...postRoutes(service),
  ...priceRoutes(service),
  ...profileRoutes(service),
  ...publishingRoutes(service),
  ...releaseRoutes(service),
  ...renderRoutes(service),
  ...reportRoutes(),
  ...reviewRoutes(service),
  ...searchRoutes(service),
  ...signInRoutes(service),
  ...siteRoutes(service),
  ...socialScanRoutes(service),
  ...staffClipRoutes(service),
  ...staffUserRoutes(service),
  ...streamRoutes(service),
  ...styleAssetRoutes(service),
  ...stylePackRoutes(service),
  ...themeRoutes(service),
  ...underThirteenRoutes(service),
  ...userRoutes(service),
  ...walletRoutes(service),
]
