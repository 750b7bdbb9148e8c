/** What players may report; guests only posts and comments. */
export type ReportTarget =
  | 'POST'
  | 'COMMENT'
  | 'RATING'
  | 'PLAYLIST'
  | 'ACTIVITY'
  | 'BLOG_POST'
  | 'CLOUD_CLIP'
  | 'STYLE_PACK'
  | 'STYLE_SOUND'
  | 'USER_PROFILE'

export type ReportReason =
  | 'SPAM'
  | 'CHEATING'
  | 'HARASSMENT_OR_BULLYING'
  | 'HATE_SPEECH'
  | 'SEXUAL_OR_EXPLICIT'
  | 'VIOLENCE_OR_THREATS'
  | 'SELF_HARM'
  | 'MISINFORMATION'
  | 'OTHER'

export interface ReportRequest<Target = ReportTarget> {
  readonly targetType: Target
  readonly targetId: string
  readonly reportReason: ReportReason
  readonly reportDescription: string | null
}

interface ReportReceipt {
  readonly reportId?: string | null
}

export interface ReportCalls {
  'POST /api/content-reports': { body: ReportRequest; answer: ReportReceipt | undefined }
  'POST /api/guest/reports': { body: ReportRequest<'POST' | 'COMMENT'>; answer: ReportReceipt | undefined }
  'DELETE /api/content-reports/:reportId': object
}
