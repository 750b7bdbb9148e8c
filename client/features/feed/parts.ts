import { defineAsyncComponent } from 'vue'
import { withTexts } from '../../i18n/index.ts'
import FeedPostSkeleton from './notices/FeedPostSkeleton.vue'

// Once loaded, the parts are drawn at once, so that a player who comes back to the feed finds their place again.
const loadList = () => import('./list/FeedList.vue')
export const FeedList = defineAsyncComponent({ loader: loadList, loadingComponent: FeedPostSkeleton, delay: 0 })
// The cards' code comes while the first page of the feed is on its way; the list itself tells if it doesn't.
loadList().catch(() => {})
export const FeedSidePanel = defineAsyncComponent(withTexts(() => import('./side/FeedSidePanel.vue'), 'achievements'))
export const FeedSetupChecklist = defineAsyncComponent(
  withTexts(() => import('./side/FeedSetupChecklist.vue'), 'achievements'),
)
export const FeedPendingPost = defineAsyncComponent(() => import('./notices/FeedPendingPost.vue'))
export const FeedEmpty = defineAsyncComponent(() => import('./notices/FeedEmpty.vue'))
export const FeedConfigurePicker = defineAsyncComponent(() => import('./side/FeedConfigurePicker.vue'))
