import type { ProcessGroups } from './process-groups.ts'

/** Windows lets a killed process take its children along. */
export const windowsGroups: ProcessGroups = {
  needLeader: false,
  kill: (leader) => void leader.kill(),
  endWithHost() {},
}
