import { needsDesktop, questAction, type QuestAction } from '../../../domain/achievements/achievement-catalogue.ts'
import type { AchievementProgress } from '../../../domain/achievements/achievements-api.ts'

export interface QuestRow {
  readonly goal: AchievementProgress
  readonly action: QuestAction | undefined
  /** `action`: the one next step, which gets a button. */
  readonly state: 'done' | 'action' | 'todo'
  /** It waits on the desktop, and there is none to be had here. */
  readonly isElsewhere: boolean
}

/** The player's list of things to do. Only the first steps name a next one. */
export function questRows(goals: readonly AchievementProgress[], path: string, isFirstSteps: boolean): QuestRow[] {
  const actions = goals.map((goal) => questAction(goal, path))
  const next = isFirstSteps ? actions.findIndex(Boolean) : -1
  return goals.map((goal, index) => ({
    goal,
    action: actions[index],
    state: goal.earnedAt ? 'done' : index === next ? 'action' : 'todo',
    isElsewhere: needsDesktop(goal) && !actions[index],
  }))
}
