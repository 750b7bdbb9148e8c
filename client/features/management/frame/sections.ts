/*
 * Lists the sections of the management console in one table and derives from it what a given role
 * gets to see. Each row ties a key, an icon and a tone to a component and to translation keys.
 * `useSections` first drops the rows that the role isn't named in, then replaces the translation
 * keys with texts and works out the component's props. Both steps keep the order of the table, so
 * moving a row moves its section in the result. The table itself is constant; role and language
 * are the only things that change the list.
 */
import { computed, type Component } from 'vue'
import { useI18n } from 'vue-i18n'
import ManagementBlogReview from '../blog/ManagementBlogReview.vue'
import ManagementJobApplications from '../careers/ManagementJobApplications.vue'
import ManagementJobPostings from '../careers/ManagementJobPostings.vue'
import ManagementActionTriggers from '../catalogue/ManagementActionTriggers.vue'
import ManagementGameFetching from '../catalogue/ManagementGameFetching.vue'
import ManagementClipFailureReports from '../clip-failures/ManagementClipFailureReports.vue'
import ManagementClipFinder from '../clips/ManagementClipFinder.vue'
import ManagementCreatorBroadcast from '../creators/ManagementCreatorBroadcast.vue'
import ManagementCreatorProgram from '../creators/ManagementCreatorProgram.vue'
import ManagementDiscordBot from '../discord/ManagementDiscordBot.vue'
import ManagementGameClaims from '../game-claims/ManagementGameClaims.vue'
import ManagementGameIcons from '../game-icons/ManagementGameIcons.vue'
import ManagementGameTitles from '../game-titles/ManagementGameTitles.vue'
import ManagementMetrics from '../metrics/ManagementMetrics.vue'
import ManagementModerationAudit from '../moderation/ManagementModerationAudit.vue'
import ManagementModerationReview from '../moderation/ManagementModerationReview.vue'
import ManagementEmailTestForm from '../publishing/ManagementEmailTestForm.vue'
import ManagementPromoForm from '../publishing/ManagementPromoForm.vue'
import ManagementUpdateLogForm from '../publishing/ManagementUpdateLogForm.vue'
import ManagementVersionForm from '../publishing/ManagementVersionForm.vue'
import ManagementContentSafety from '../safety/ManagementContentSafety.vue'
import ManagementKestovaSounds from '../sounds/ManagementKestovaSounds.vue'
import ManagementUnderThirteenPurge from '../users/ManagementUnderThirteenPurge.vue'
import ManagementUserEditorForm from '../users/ManagementUserEditorForm.vue'

/**
 * A closed set, so a row with a misspelled tone fails the type check.
 */
export type SectionTone = 'catalog' | 'publishing' | 'people' | 'safety'

/**
 * One row of the table. `useSections` replaces `texts` with `title` and `description` and calls
 * `props`; the other fields, `roles` included, reach its callers unchanged.
 */
interface SectionRow {
  /** The section's key, which is also in the address and in the element's id. */
  readonly value: string
  readonly icon: string
  readonly tone: SectionTone
  /**
   * The component itself, not a loader: the imports above are static, so they are all loaded with
   * this module, whatever the role.
   */
  readonly component: Component
  /** The keys of title and description. */
  readonly texts: readonly [title: string, description?: string]
  /** The roles that can see the section. By default, only admins can. */
  readonly roles?: readonly string[]
  /**
   * Called again whenever the list is worked out, so the props follow the role. For a row without
   * it, the resulting `props` is undefined.
   */
  readonly props?: (role: string) => Readonly<Record<string, unknown>>
}

/**
 * Builds the pair of keys below `pages.mgmt`: `texts('gameIcons')` gives
 * `pages.mgmt.gameIcons.title` and `pages.mgmt.gameIcons.description`, while `texts('clipFinder',
 * 'header', 'subtitle')` ends in `.header` and `.subtitle`. It is `as const` because `SectionRow`
 * wants a tuple, and a plain `string[]` wouldn't fit. Rows with keys of another form, or without a
 * description, write their tuple out.
 */
const texts = (name: string, title = 'title', description = 'description') =>
  [`pages.mgmt.${name}.${title}`, `pages.mgmt.${name}.${description}`] as const

/**
 * A row's `value` must be unique, and renaming one also changes the section's address. `roles`
 * replaces the default instead of adding to it, so a row that sets it has to name `admin` too, or
 * admins lose the section.
 */
const rows: readonly SectionRow[] = [
  {
    value: 'clipFinder',
    icon: 'tabler-movie',
    tone: 'catalog',
    component: ManagementClipFinder,
    texts: texts('clipFinder', 'header', 'subtitle'),
    roles: ['admin', 'media', 'readStats'],
    // False for `readStats` only; `admin` and `media` get true. A role that is added to `roles`
    // above can tag as well, unless it is excluded here.
    props: (role) => ({ canTag: role !== 'readStats' }),
  },
  {
    value: 'metrics',
    icon: 'tabler-chart-line',
    tone: 'catalog',
    component: ManagementMetrics,
    texts: ['pages.mgmt.metricsTitle', 'pages.mgmt.metricsDescription'],
  },
  {
    value: 'gameFetching',
    icon: 'tabler-download',
    tone: 'catalog',
    component: ManagementGameFetching,
    texts: texts('gameFetching', 'title', 'subtitle'),
  },
  {
    value: 'actionTriggers',
    icon: 'tabler-bolt',
    tone: 'catalog',
    component: ManagementActionTriggers,
    texts: texts('actionTriggers', 'title', 'subtitle'),
  },
  {
    value: 'gameTitles',
    icon: 'tabler-device-gamepad-2',
    tone: 'catalog',
    component: ManagementGameTitles,
    texts: texts('gameTitles', 'title', 'subtitle'),
  },
  {
    value: 'gameIcons',
    icon: 'tabler-photo',
    tone: 'catalog',
    component: ManagementGameIcons,
    texts: texts('gameIcons'),
  },
  {
    value: 'gameClaims',
    icon: 'tabler-rosette-discount-check',
    tone: 'people',
    component: ManagementGameClaims,
    texts: texts('gameClaims'),
  },
  {
    value: 'kestovaSounds',
    icon: 'tabler-music',
    tone: 'catalog',
    component: ManagementKestovaSounds,
    texts: texts('kestovaSounds'),
  },
  {
    value: 'version',
    icon: 'tabler-rocket',
    tone: 'publishing',
    component: ManagementVersionForm,
    texts: texts('version'),
  },
  {
    value: 'updateLog',
    icon: 'tabler-notes',
    tone: 'publishing',
    component: ManagementUpdateLogForm,
    texts: texts('updateLog'),
  },
  {
    value: 'emailTest',
    icon: 'tabler-mail',
    tone: 'publishing',
    component: ManagementEmailTestForm,
    texts: texts('emailTest'),
  },
  {
    value: 'promo',
    icon: 'tabler-speakerphone',
    tone: 'publishing',
    component: ManagementPromoForm,
    texts: ['pages.mgmt.editPromoMessage'],
  },
  {
    value: 'creatorProgram',
    icon: 'tabler-star',
    tone: 'people',
    component: ManagementCreatorProgram,
    texts: texts('creatorProgram'),
  },
  {
    value: 'creatorBroadcast',
    icon: 'tabler-mail-forward',
    tone: 'people',
    component: ManagementCreatorBroadcast,
    texts: texts('creatorBroadcast'),
  },
  {
    value: 'discordBot',
    icon: 'tabler-brand-discord',
    tone: 'people',
    component: ManagementDiscordBot,
    texts: texts('discordBot'),
  },
  {
    value: 'userEditor',
    icon: 'tabler-user-circle',
    tone: 'people',
    component: ManagementUserEditorForm,
    texts: texts('userEditor'),
  },
  {
    value: 'underThirteenPurge',
    icon: 'tabler-mood-kid',
    tone: 'safety',
    component: ManagementUnderThirteenPurge,
    texts: texts('underThirteenPurge'),
  },
  {
    value: 'clipFailures',
    icon: 'tabler-alert-triangle',
    tone: 'safety',
    component: ManagementClipFailureReports,
    texts: texts('clipFailures', 'header', 'subtitle'),
  },
  {
    value: 'contentSafety',
    icon: 'tabler-shield-check',
    tone: 'safety',
    component: ManagementContentSafety,
    texts: texts('contentSafety'),
  },
  {
    value: 'moderationReview',
    icon: 'tabler-gavel',
    tone: 'safety',
    component: ManagementModerationReview,
    texts: texts('moderationReview'),
  },
  {
    value: 'moderationAudit',
    icon: 'tabler-shield-check',
    tone: 'safety',
    component: ManagementModerationAudit,
    texts: texts('moderationAudit'),
  },
  {
    value: 'blogReview',
    icon: 'tabler-news',
    tone: 'publishing',
    component: ManagementBlogReview,
    texts: ['pages.blog.management.reviewQueue', 'pages.blog.management.reviewQueueSubtitle'],
  },
  {
    value: 'jobPostings',
    icon: 'tabler-briefcase',
    tone: 'people',
    component: ManagementJobPostings,
    texts: ['pages.careers.mgmt.postingsTitle', 'pages.careers.mgmt.postingsSubtitle'],
  },
  {
    value: 'jobApplications',
    icon: 'tabler-clipboard-list',
    tone: 'people',
    component: ManagementJobApplications,
    texts: ['pages.careers.mgmt.applications.title', 'pages.careers.mgmt.applications.subtitle'],
  },
]

/** The sections for a role, with translated texts. */
export function useSections(role: () => string) {
  // Has to be taken during setup, where `useI18n` can inject; the computed below runs later. Since
  // `t` reads the current locale, switching the language translates the list again.
  const { t } = useI18n()
  // `role` is a getter that is read inside the computed, so a new role gives a new list. For
  // `media` that is just `clipFinder`, with `canTag` true; `admin` gets every row, and a role that
  // no row names gets an empty list. A row without a description, such as `promo`, keeps it
  // undefined, because `t` is not called without a key.
  return computed(() =>
    rows
      .filter(({ roles = ['admin'] }) => roles.includes(role()))
      .map(({ texts: [title, description], props, ...row }) => ({
        ...row,
        title: t(title),
        description: description && t(description),
        props: props?.(role()),
      })),
  )
}
