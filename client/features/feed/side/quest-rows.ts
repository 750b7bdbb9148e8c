import { needsDesktop, questAction, type QuestAction } from '../../../domain/achievements/achievement-catalogue.ts'
import type { AchievementProgress } from '../../../domain/achievements/achievements-api.ts'

export interface QuestRow {
  readonly goal: AchievementProgress
  readonly action: QuestAction | undefined
  /** `action`: the next step, which has a button. */
  readonly state: 'done' | 'action' | 'todo'
  /** The step needs the desktop app, which can't be installed here. */
  readonly isElsewhere: boolean
}

/** The lines of the list. Only the list of first steps has a next one. */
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
