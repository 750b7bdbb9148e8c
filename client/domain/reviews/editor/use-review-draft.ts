import { computed, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { retryOnceWhenLost } from '../../../core/service/quiet.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Game } from '../../games/game.ts'
import { useGamesApi } from '../../games/games-api.ts'
import { ownReviewChanged } from '../own-review-changes.ts'
import type { Rating } from '../rating.ts'
import { useRatingApi } from '../ratings-api.ts'
import {
  defaultPlayedOn,
  draftDiffers,
  findRatingForGame,
  indexRatingsByGame,
  listingIdForPlayedOn,
  REVIEW_TEXT_MAX_LENGTH,
  type ReviewDraft,
  ratingToDraft,
  rebaseReview,
} from '../review-draft.ts'

/** The newest reviews of a player, by which tiles know what is reviewed. */
const KNOWN_REVIEWS = 50

interface ReviewStart {
  readonly ratingId: string | undefined
  readonly game: Game | undefined
}

/**
 * A review that is being written or changed. Each player has only one for each game, so starting a second one opens the
 * first.
 */
export function useReviewDraft({ ratingId, game: givenGame }: ReviewStart) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const api = useRatingApi()

  const draft = reactive<ReviewDraft>({ stars: 0, text: '', playedOn: '' })
  const game = shallowRef<Game>()
  /** What the service has; without it, the review is new. */
  const stored = shallowRef<Rating>()
  const ownRatings = shallowRef<ReadonlyMap<string, Rating>>(new Map())
  /** The review was deleted in another window. It will be posted as a new one. */
  const isLost = ref(false)
  /** A change has failed, or only its answer was lost. So it isn't known whether the old or the new version is stored. */
  const isUnsure = ref(false)
  const isOpening = ref(Boolean(ratingId ?? givenGame))
  const work = shallowRef<Promise<unknown>>()
  /** Posted, saved or deleted: the editor goes now. */
  const isDone = ref(false)

  const isLocked = computed(() => isOpening.value || work.value !== undefined || isDone.value)
  const isDirty = computed(() => {
    if (isDone.value) return false
    if (stored.value) return isUnsure.value || draftDiffers(draft, ratingToDraft(stored.value))
    const hasPicked = game.value !== undefined && game.value.externalGameId !== givenGame?.externalGameId
    return draft.stars > 0 || draft.text.trim() !== '' || hasPicked
  })
  const isReady = computed(() => {
    const isWritten = draft.stars > 0 && draft.text.length <= REVIEW_TEXT_MAX_LENGTH
    return !isLocked.value && isWritten && (stored.value ? isDirty.value : game.value !== undefined)
  })

  function edit(rating: Rating, words: ReviewDraft = ratingToDraft(rating)) {
    stored.value = rating
    game.value = rating.externalGame ?? undefined
    Object.assign(draft, words)
  }

  function pick(next: Game) {
    game.value = next
    draft.playedOn = defaultPlayedOn(next)
  }

  async function readOwnRatings() {
    const { userId } = session.currentUser ?? {}
    if (!userId) return
    const newest = { size: KNOWN_REVIEWS, sort: 'createdAt,desc' }
    ownRatings.value = indexRatingsByGame(await api.getRatingsByUserId(userId, newest).catch(() => []))
  }

  const ownRatingOf = (of: Game) => findRatingForGame(ownRatings.value, of)
  const findOwnRating = async (of: Game, externalGameId = of.externalGameId) =>
    ownRatingOf(of) ?? (await api.getCurrentUserRatingForExternalGame(externalGameId))

  async function openGame(given: Game) {
    const [known] = await Promise.all([
      useGamesApi()
        .getExternalGame(given.externalGameId)
        .catch(() => given),
      readOwnRatings(),
    ])
    const rating = await findOwnRating(known)
    if (rating) edit(rating)
    else pick(known)
  }

  /** False when there is nothing to change. */
  async function open(): Promise<boolean> {
    try {
      if (ratingId) edit(await api.getRatingById(ratingId))
      else if (givenGame) await openGame(givenGame)
      else void readOwnRatings()
      return true
    } catch {
      toast.showError(t('pages.reviews.editor.loadFailed'))
      return false
    } finally {
      isOpening.value = false
    }
  }

  /**
   * Runs one call to the service; null means a failure. While it runs, closing the editor waits for it instead of
   * asking about the draft.
   */
  async function run<Answer>(call: Promise<Answer | null | undefined>, failure: string, success: string) {
    work.value = call
    const answer = await call.catch(() => null)
    work.value = undefined
    if (answer === null) toast.showError(t(`toast.rating.${failure}`))
    if (!answer) return undefined
    isDone.value = true
    toast.showSuccess(t(`pages.reviews.editor.${success}`))
    return answer
  }

  async function createUnlessReviewed(picked: Game): Promise<Rating | undefined> {
    const externalGameId = listingIdForPlayedOn(picked, draft.playedOn)
    const existing = await findOwnRating(picked, externalGameId)
    // An earlier try has posted it, whose answer was lost.
    if (existing && !draftDiffers(draft, ratingToDraft(existing))) return existing
    if (existing) {
      edit(existing, { ...draft })
      return undefined
    }
    const comment = draft.text.trim()
    const fields = {
      externalGameId,
      rating: draft.stars,
      ...(comment && { comment }),
      ...(draft.playedOn && { playedOn: draft.playedOn }),
    }
    const requestKey = crypto.randomUUID()
    const rating = await retryOnceWhenLost(() => api.createRating(fields, requestKey))
    productEvents.reviewCreated()
    return rating
  }

  /** Answers the new review, unless the player turns out to have one: that is then being changed. */
  async function post(): Promise<Rating | undefined> {
    const picked = game.value
    if (!picked || !isReady.value) return undefined
    return run(createUnlessReviewed(picked), 'createFailed', 'toastPosted')
  }

  function loseStored({ ratingId: lostId }: Rating) {
    isLost.value = true
    stored.value = undefined
    isUnsure.value = false
    ownRatings.value = new Map([...ownRatings.value].filter(([, rating]) => rating.ratingId !== lostId))
    void ownReviewChanged.trigger({ ratingId: lostId })
    toast.showError(t('pages.reviews.editor.deletedMeanwhile'))
  }

  async function update(before: Rating): Promise<Rating | null | undefined> {
    const answer = await api.getReviewBySlug(before.ratingId)
    if (answer.status === 'not-found') loseStored(before)
    if (answer.status !== 'ok') return answer.status === 'error' ? null : undefined
    const now = ratingToDraft(answer.data)
    edit(answer.data, isUnsure.value ? { ...draft } : rebaseReview(draft, ratingToDraft(before), now))
    isUnsure.value = true
    return api.updateRating(before.ratingId, {
      rating: draft.stars,
      comment: draft.text.trim(),
      ...(draft.playedOn !== now.playedOn && { playedOn: draft.playedOn || null }),
    })
  }

  async function save(): Promise<Rating | undefined> {
    const before = stored.value
    if (!before || !isReady.value) return undefined
    return run(update(before), 'updateFailed', 'toastSaved')
  }

  /** Answers the id of the review that is gone. */
  async function remove(): Promise<string | undefined> {
    const { ratingId: id } = stored.value ?? {}
    if (!id || work.value) return undefined
    const deletion = api.deleteRating(id).then((isGone) => (isGone ? id : null))
    return run(deletion, 'deleteFailed', 'toastDeleted')
  }

  return {
    draft,
    game,
    stored,
    isLost,
    work,
    isLocked,
    isDirty,
    isReady,
    ownRatingOf,
    open,
    edit,
    pick,
    post,
    save,
    remove,
  }
}
