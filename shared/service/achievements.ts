export interface AchievementCalls {}
