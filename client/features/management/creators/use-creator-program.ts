/*
 * Sets up the lists of applications, memberships and signup codes, together with the staff actions
 * that affect them. Applications and members each have a status as filter, the codes have none.
 * The first opening of the section and the staff actions share one `reload`, which loads all
 * three.
 */
import { ref } from 'vue'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import type {
  ApplicationStatus,
  ApplicationToReview,
  CreatorMembership,
  MembershipStatus,
  SignupCode,
} from '../api/creators-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { onSectionFirstOpen } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/**
 * The three lists of the section. A change in one can change the others: an accepted player becomes a member and gets a
 * code.
 */
export function useCreatorProgram() {
  const { listCreatorApplications, listCreatorMemberships, listSignupCodes } = useManagementApi()

  // Begins with the pending applications, whereas the members below begin with the empty choice,
  // which names no status.
  const applicationStatus = ref<ApplicationStatus | ''>('PENDING')
  const applications = useNumberedList<ApplicationToReview>({
    // The filter is read at each call, so a page is requested with the status chosen at that
    // moment.
    read: (page, size) => listCreatorApplications(applicationStatus.value, page, size),
    filters: [applicationStatus],
  })
  const memberStatus = ref<MembershipStatus | ''>('')
  const members = useNumberedList<CreatorMembership>({
    read: (page, size) => listCreatorMemberships(memberStatus.value, page, size),
    filters: [memberStatus],
  })
  const codes = useNumberedList<SignupCode>({ read: listSignupCodes })

  // The loads run side by side; the promise is fulfilled once all three are.
  const reload = () => Promise.all([applications.load(), members.load(), codes.load()])
  onSectionFirstOpen(reload)

  return { applicationStatus, applications, memberStatus, members, codes, reload, actions: useStaffActions(reload) }
}
export type CreatorProgram = ReturnType<typeof useCreatorProgram>
