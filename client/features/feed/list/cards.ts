/*
 * Wraps each card and extra row of the feed in an async component, so that the list can use them
 * like ordinary ones. Those that need texts beyond the ones named by the feed's route pass their
 * loader through `withTexts` with the names of those texts.
 */
import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../../i18n/index.ts'

// Posts are loaded with the feed. All other cards are further down, so their code is loaded when the first of them
// appears.
export const ActivityFeedCard = defineAsyncComponent(
  withTexts(() => import('../bands/ActivityFeedCard.vue'), 'pages.activities'),
)
/**
 * The import must stay inside a function. Called directly, it would start as soon as this module
 * is loaded.
 */
export const ArticleCard = defineAsyncComponent(() => import('../bands/ArticleCard.vue'))
export const GameCard = defineAsyncComponent(() => import('../bands/GameCard.vue'))
export const GameEventCard = defineAsyncComponent(withTexts(() => import('../bands/GameEventCard.vue'), 'wins'))
export const MerchFeedPost = defineAsyncComponent(withTexts(() => import('../bands/MerchFeedPost.vue'), 'merch'))
export const PlaylistCard = defineAsyncComponent(() => import('../bands/PlaylistCard.vue'))
export const PriceDealCard = defineAsyncComponent(() => import('../bands/PriceDealCard.vue'))
export const ReviewCard = defineAsyncComponent(() => import('../bands/ReviewCard.vue'))
export const StarterCreatorsRow = defineAsyncComponent(
  withTexts(() => import('../side/StarterCreatorsRow.vue'), 'pages.community'),
)
/**
 * Names two groups of texts, since `withTexts` takes any number of them.
 */
export const StarterFeedNudge = defineAsyncComponent(
  withTexts(() => import('../side/StarterFeedNudge.vue'), 'pages.community', 'modals'),
)
export const StreamCard = defineAsyncComponent(() => import('../bands/StreamCard.vue'))
