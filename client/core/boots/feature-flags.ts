import { useFeatureFlagStore } from '../feature-flags.ts'

export default function featureFlags() {
  void useFeatureFlagStore().load()
}
