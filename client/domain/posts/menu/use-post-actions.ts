/*
 * Holds the state and the actions behind one post's menu: the entries, the follow state, and the
 * flags that open the caption editor and the dialogs. The post comes in as a getter, so that
 * computed values and actions follow when the caller shows another one. Opening the menu also asks
 * for the follow state if it is missing, and the entries are computed anew once it arrives. A
 * chosen entry runs an action that either acts at once or sets a flag for a dialog, which then
 * calls back here.
 */
import { computed, ref, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { followStateOf, useFollowStore, useFollowToggle } from '../../follows/index.ts'
import { useGuestReporting } from '../../reports/use-guest-reporting.ts'
import { postShareLink } from '../../share/share-links.ts'
import { useShare } from '../../share/use-share.ts'
import { isKestovaClip, type Post } from '../post.ts'
import { usePostsApi } from '../posts-api.ts'
import { useRelativeStamp } from '../../../core/time/relative-stamp.ts'
import { useCaptionEditing } from '../text/caption-draft.ts'
import { postMenuItems, type PostMenuItemId } from './menu-items.ts'

/** What `PostActionsMenu` offers to whoever opens it. */
export interface PostMenuHandle {
  toggle(event: Event): void
  openAt(event: MouseEvent): void
  readonly open: boolean
  /** It was opened by a press on the picture, not by its button. */
  readonly fromPointer: boolean
}

export interface PostReport {
  /**
   * Without an id there is nothing to withdraw, so undoing the notice goes straight to unhiding
   * the post.
   */
  readonly reportId?: string | undefined
}

interface PostActionsOptions {
  hideable: () => boolean
  isMobile: Readonly<Ref<boolean>>
  onHide: (postId: string) => void
  /** The screen hides the post; without it, the player is only thanked. */
  onReported?: (report: PostReport & { postId: string }) => void
}

/** What `PostMenuButton` opens. */
export type PostMenuState = ReturnType<typeof usePostActions>['menu']

/** What `PostDialogs` asks. */
export type PostDialogsState = ReturnType<typeof usePostActions>['dialogs']

/** Everything behind the menu of one post. */
export function usePostActions(post: () => Post, { hideable, isMobile, onHide, onReported }: PostActionsOptions) {
  const { t } = useI18n()
  const router = useRouter()
  const session = useAuthenticationStore()
  const toast = useKestovaToast()
  const api = usePostsApi()
  const { copyLink } = useShare()
  const { canReport } = useGuestReporting()
  const authorId = () => post().author.userId

  const actionsMenu = ref<PostMenuHandle | null>(null)
  const editing = useCaptionEditing(post, isMobile)
  const confirmingDelete = ref(false)
  const deleting = ref(false)
  const reporting = ref(false)

  // Without a current user this compares undefined with the author's id, so nobody signed out
  // counts as the owner.
  const isOwner = computed(() => session.currentUser?.userId === authorId())
  const isMember = computed(() => session.isAuthenticated)
  const hasClips = computed(() => post().media.some(isKestovaClip))
  const stamp = useRelativeStamp(() => post().createdAt)
  // Empty parts are dropped before joining, so a post without a game title shows its stamp alone
  // and no separator.
  const menuMeta = computed(() => [post().game?.gameTitle?.trim(), stamp.value].filter(Boolean).join(' · '))

  const follows = useFollowStore()
  const followToggle = useFollowToggle(() => [authorId()], {
    checkStatus: false,
    undoableUnfollow: () => post().author.displayName,
  })
  const followStatus = computed(() => follows.getStatus(authorId()))
  const followState = computed(() => followStatus.value && followStateOf(followStatus.value))
  const followBusy = computed(() => followToggle.isBusy(authorId()))
  // The author whose follow state was last requested. It keeps repeated openings of the menu from
  // sending the same request again.
  let askedFor: string | undefined

  async function ensureFollowStatus() {
    const id = authorId()
    // Guests and the author have no follow entry to fill, and a status that the store already has
    // is not fetched again.
    if (askedFor === id || !isMember.value || isOwner.value || followStatus.value) return
    askedFor = id
    // A failed request clears the mark, so that the next opening tries again. If another author
    // was asked about meanwhile, the mark is theirs and stays.
    if (!(await follows.fetchStatus(id)) && askedFor === id) askedFor = undefined
  }

  // NONE and FOLLOWS_YOU both mean that the player does not follow the author. A state that has
  // not loaded must stay undefined instead of becoming false, or the menu would offer to follow
  // someone who may be followed already.
  const menuActions = computed(() =>
    postMenuItems({
      isOwner: isOwner.value,
      isMember: isMember.value,
      canReport: canReport('POST', authorId()),
      isHideable: hideable(),
      followsAuthor: followState.value ? !['NONE', 'FOLLOWS_YOU'].includes(followState.value) : undefined,
    }),
  )

  function toggleActions(event: Event) {
    // Not awaited, so the menu opens at once and the follow entry joins it when the state is
    // there.
    void ensureFollowStatus()
    actionsMenu.value?.toggle(event)
  }

  const hasMouse = window.matchMedia('(pointer: fine)').matches
  function onMediaContextMenu(event: MouseEvent) {
    // Returns before touching the event, so touch devices and the mobile layout keep what a long
    // press does in the browser.
    if (!hasMouse || isMobile.value) return
    void ensureFollowStatus()
    actionsMenu.value?.openAt(event)
  }

  const toggleFollow = (follow: boolean) => followToggle[follow ? 'follow' : 'unfollow'](authorId())

  async function doDelete() {
    // Read before the request, because a deleted post leaves its list and the getter need not give
    // it afterwards.
    const hadClips = hasClips.value
    deleting.value = true
    const isDeleted = await api.deletePost(post().postId)
    deleting.value = false
    // The confirmation stays open after a failure, so the player can try again from there.
    if (!isDeleted) return toast.showError()
    confirmingDelete.value = false
    const viewClip = { label: t('social.postCard.viewClip'), run: () => void router.push('/content') }
    toast.showSuccess(t('social.postCard.deleted'), hadClips ? viewClip : undefined)
  }

  // The record type demands an action for every menu id, so a new id does not compile until it has
  // one.
  const actions: Readonly<Record<PostMenuItemId, () => unknown>> = {
    editCaption: () => (editing.value = true),
    copyLink: () => copyLink(postShareLink(post())),
    deletePost: () => (confirmingDelete.value = true),
    hidePost: () => onHide(post().postId),
    follow: () => toggleFollow(true),
    unfollow: () => toggleFollow(false),
    reportPost: () => (reporting.value = true),
  }

  return {
    isOwner,
    isMember,
    stamp,
    menu: {
      actionsMenu,
      menuActions,
      menuMeta,
      isOwner,
      isMobile,
      toggleActions,
      onMenuSelect: (id: PostMenuItemId) => void actions[id](),
    },
    onMediaContextMenu,
    mediaTargeted: computed(() => !!actionsMenu.value?.open && actionsMenu.value.fromPointer),
    editing,
    dialogs: {
      confirmingDelete,
      deleting,
      reporting,
      hasClips,
      doDelete,
      // A notice in place of the post needs both a screen that can hide posts right now and a
      // handler for it. Otherwise a toast is the only sign that the report arrived.
      onReported(report: PostReport) {
        if (hideable() && onReported) onReported({ ...report, postId: post().postId })
        else toast.showSuccess(t('toast.contentReport.success'))
      },
    },
    followState,
    followBusy,
    ensureFollowStatus,
    toggleFollow,
  }
}
