import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'
import PostCardSkeleton from '../../domain/posts/card/PostCardSkeleton.vue'

// Once the code is loaded, the list is drawn without a delay, so that a player who returns to the feed finds the same
// place.
const loadList = () => import('./list/FeedList.vue')
export const FeedList = defineAsyncComponent({ loader: loadList, loadingComponent: PostCardSkeleton, delay: 0 })
// Loads the cards' code while the first page of the feed is being loaded. If this fails, the list reports it later.
loadList().catch(() => {})
export const FeedSidePanel = defineAsyncComponent(withTexts(() => import('./side/FeedSidePanel.vue'), 'achievements'))
export const FeedSetupChecklist = defineAsyncComponent(
  withTexts(() => import('./side/FeedSetupChecklist.vue'), 'achievements'),
)
export const FeedPendingPost = defineAsyncComponent(() => import('./notices/FeedPendingPost.vue'))
export const FeedEmpty = defineAsyncComponent(() => import('./notices/FeedEmpty.vue'))
export const FeedConfigurePicker = defineAsyncComponent(() => import('./side/FeedConfigurePicker.vue'))
