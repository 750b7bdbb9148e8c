/*
 * Chooses what the button in the corner offers: the action of the open section on the `content`
 * page, and a new post elsewhere. The actions are put together once per call, and only the choice
 * between them is computed, so it follows both the route and the section.
 */
import { computed } from 'vue'
import { useRoute } from 'vue-router'
import { useContentUploadStore } from '../../domain/library/upload/content-upload.ts'
import { useContentCreateStore, useContentSectionStore, useCreatePost } from '../../domain/posts/content-create.ts'

interface FloatingAction {
  readonly icon: string
  /** The keys of the texts. */
  readonly title: string
  readonly hint: string
  run(): void
}

/** What the button in the corner creates, which depends on the page. */
export function useFloatingAction() {
  const route = useRoute()
  const create = useContentCreateStore()
  const content = useContentSectionStore()
  const uploads = useContentUploadStore()
  const post: FloatingAction = {
    icon: 'pixel-plus',
    title: 'pages.sidebar.items.post',
    hint: 'pages.sidebar.floating.postHint',
    run: useCreatePost(),
  }
  // The type asks for an entry for every possible section, so a new section without an action
  // doesn't compile.
  const ofSections: Readonly<Record<typeof content.section, FloatingAction>> = {
    media: {
      icon: 'pixel-upload',
      title: 'pages.sidebar.floating.upload',
      hint: 'pages.sidebar.floating.uploadHint',
      run: uploads.open,
    },
    playlists: {
      icon: 'pixel-playlist',
      title: 'pages.sidebar.floating.newPlaylist',
      hint: 'pages.addContent.playlistSubtitle',
      run: create.openNewPlaylist,
    },
    reviews: {
      icon: 'pixel-reviews',
      title: 'pages.sidebar.floating.writeReview',
      hint: 'pages.addContent.reviewSubtitle',
      run: create.openNewReview,
    },
  }
  // The section only counts on its own page: with "playlists" still set, `/explore` offers a post.
  return computed(() => (route.name === 'content' ? ofSections[content.section] : post))
}
