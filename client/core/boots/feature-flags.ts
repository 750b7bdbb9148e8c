/*
 * Begins to load the feature flags without waiting, so this step ends before they have arrived.
 */
import { useFeatureFlagStore } from '../service/feature-flags.ts'

export default function featureFlags() {
  void useFeatureFlagStore().load()
}
