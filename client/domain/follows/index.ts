export { useFollowApi, type FollowEntry, type FollowStatus } from './follow-api.ts'
export { followStateOf, useFollowStore, type FollowState } from './follow-store.ts'
export { useFollowToggle } from './follow-toggle.ts'
