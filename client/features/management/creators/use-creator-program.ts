import { ref } from 'vue'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { readResult } from '../../../core/service/quiet.ts'
import type { ApplicationStatus, CreatorApplication, CreatorMembership, MembershipStatus } from '../api/creators-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { onSectionFirstOpen } from '../frame/section-opened.ts'
import { useStaffActions } from '../frame/staff-actions.ts'
import { useSignupCodes } from './use-signup-codes.ts'

/** All that the section shows. Its parts change each other: who is accepted becomes a member, and gets a code. */
export function useCreatorProgram() {
  const { listCreatorApplications, listCreatorMemberships } = useManagementApi()

  const applicationStatus = ref<ApplicationStatus | ''>('PENDING')
  const applications = useNumberedList<CreatorApplication>({
    read: (page, size) =>
      readResult(listCreatorApplications(applicationStatus.value, page, size), 'Failed to list creator applications:'),
    filters: [applicationStatus],
  })
  const memberStatus = ref<MembershipStatus | ''>('')
  const members = useNumberedList<CreatorMembership>({
    read: (page, size) =>
      readResult(listCreatorMemberships(memberStatus.value, page, size), 'Failed to list creators:'),
    filters: [memberStatus],
  })
  const codes = useSignupCodes()

  const reload = () => Promise.all([applications.load(), members.load(), codes.load()])
  onSectionFirstOpen(reload)

  return { applicationStatus, applications, memberStatus, members, codes, reload, actions: useStaffActions(reload) }
}
export type CreatorProgram = ReturnType<typeof useCreatorProgram>
