/*
 * Reports a visit to a tour page to the service when a navigation succeeds, and marks it in stored
 * values by user and page so that later visits are not sent again. A guest's visit is stored under
 * the page alone and is sent at the first navigation made while signed in. Listeners are told only
 * once the marker is written.
 */
import { createEventHook } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import type { TourPage } from '../../../shared/service/achievements.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { forgetStored, readStored, writeStored } from '../../core/stored-values.ts'
import { useAchievementsApi } from './achievements-api.ts'

const TOUR_PAGES = ['FEED', 'CONTENT', 'COMMUNITY'] as const
const PREFIX = 'kestova.achievements.'

const reported = createEventHook()
/** The service counted a visit: achievements may have moved on. */
export const onTourVisitReported = reported.on

/**
 * Reports under way. The stored marker comes only after the answer, so a quick second navigation
 * would otherwise send the same report twice.
 */
const inFlight = new Set<string>()

async function report(page: TourPage, userId: string) {
  const reportedKey = `${PREFIX}tourReported.${userId}.${page}`
  const guestKey = `${PREFIX}guestTourVisit.${page}`
  // Left in place, the guest marker would bring every later navigation back here for this page.
  if (readStored(reportedKey) === '1') return forgetStored(guestKey)
  if (inFlight.has(reportedKey)) return
  inFlight.add(reportedKey)
  try {
    await useAchievementsApi().reportTourVisit(page)
    writeStored(reportedKey, '1')
    forgetStored(guestKey)
    await reported.trigger()
  } catch {
    // The next visit reports it again.
  } finally {
    inFlight.delete(reportedKey)
  }
}

function record(page: TourPage | undefined) {
  const store = useAuthenticationStore()
  const userId = store.currentUser?.userId
  if (store.isAuthenticated && userId) {
    for (const each of TOUR_PAGES) {
      if (each === page || readStored(`${PREFIX}guestTourVisit.${each}`)) void report(each, userId)
    }
  } else if (page && store.isGuest) writeStored(`${PREFIX}guestTourVisit.${page}`, '1')
}

/** Remembers which parts of Kestova a player has seen; a guest's visits count once there is an account. */
export function useTourVisits() {
  onScopeDispose(
    useRouter().afterEach((to, _from, failure) => {
      if (!failure) record(to.meta.tourPage)
    }),
  )
}
