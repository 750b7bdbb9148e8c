import type { AnalyticsCalls } from './analytics.ts'
import type { CatalogueCalls } from './catalogue.ts'
import type { ClipFailureCalls } from './clip-failures.ts'
import type { PublishedClipCalls } from './clips.ts'
import type { StaffCreatorCalls } from './creators.ts'
import type { StaffGameCalls } from './games.ts'
import type { MetricsCalls } from './metrics.ts'
import type { ModerationCalls } from './moderation.ts'
import type { StaffPeopleCalls } from './people.ts'
import type { PlatformCalls } from './platform.ts'
import type { PublishingCalls } from './publishing.ts'
import type { StaffSoundCalls } from './sounds.ts'

/** What a member of the staff may do in the management console. */
export interface ManagementAccess {
  /** `admin`, `media` or `readStats`; there may be others one day, which open nothing here. */
  readonly role: string
}

/** What staff alone may ask. */
export interface ManagementCalls
  extends
    AnalyticsCalls,
    CatalogueCalls,
    ClipFailureCalls,
    MetricsCalls,
    ModerationCalls,
    PlatformCalls,
    PublishedClipCalls,
    PublishingCalls,
    StaffCreatorCalls,
    StaffGameCalls,
    StaffPeopleCalls,
    StaffSoundCalls {
  /** Nothing for players who have no part in it; a service may refuse them with 403 as well. */
  'GET /api/management': { answer: ManagementAccess | undefined }
}
