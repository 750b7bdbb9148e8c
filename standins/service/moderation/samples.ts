/*
 * Builds sample reports and moderation actions for a given moment. Both tables are written newest
 * first, with ages in hours instead of dates, so the samples look equally recent whenever they are
 * made. The two belong together: each report that isn't open has an action about the same content,
 * a few hours younger at most. Change one table and the other has to follow.
 */
import { idOf } from '../people/samples.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import type { ContentKind, ContentReport } from './content-reports.ts'
import type { ModerationAction } from './moderation-log.ts'

const HOUR_MS = 3_600_000

/**
 * Kind and id together, as reports and actions both point at content with this pair.
 */
type Thing = [kind: ContentKind, id: string]
const post = (number: number): Thing => ['POST', samplePostId(number)]
/**
 * The id names the post that the comment is under, then the comment's own number, so both have to
 * match an existing sample comment.
 */
const comment = (onPost: number, number: number): Thing => ['COMMENT', `comment-post-${samplePostId(onPost)}-${number}`]
/**
 * Named because a report and an action both refer to it.
 */
const TOUGE: Thing = ['STYLE_PACK', '74656d70-6c61-4000-8000-000000001200']
/**
 * Not a player's name: it marks reports whose reporter gets a guest's id instead of one from idOf.
 */
const GUEST = 'guest'

/**
 * The hours count back from now. Without a status the report is open, and without "removed" the
 * content stays up.
 */
interface Sample {
  about: Thing
  by: string
  reason: string
  says?: string
  hours: number
  status?: ContentReport['status']
  removed?: boolean
}

/**
 * None of them is by a player who can be chosen on the sign-in page, because reporters don't see the content any more.
 */
const reports: readonly Sample[] = [
  { about: comment(138, 11), by: 'moss-and-mud', reason: 'HARASSMENT_OR_BULLYING', hours: 0.4 },
  {
    about: post(317),
    by: 'OwlHours',
    reason: 'CHEATING',
    says: 'Watch the crosshair at the second door. It sees through walls, and so does he.',
    hours: 1,
  },
  { about: post(356), by: 'tin_lantern', reason: 'SPAM', says: 'The same picture, every day this week.', hours: 2 },
  { about: post(356), by: 'NineLivesLeft', reason: 'SPAM', hours: 3 },
  { about: post(356), by: 'Hexel', reason: 'SPAM', hours: 3.5 },
  {
    about: ['RATING', 'review-15'],
    by: 'Hexel',
    reason: 'OTHER',
    says: 'He told us that he has never played it.',
    hours: 5,
  },
  {
    about: ['USER_PROFILE', idOf('lagspike_lou')],
    by: 'kettle_on',
    reason: 'HARASSMENT_OR_BULLYING',
    says: 'Writes to me after every match that I lost it for everybody. I blocked him, now his friends do it.',
    hours: 8,
  },
  { about: comment(326, 4), by: GUEST, reason: 'MISINFORMATION', says: 'There will be no snacks.', hours: 11 },
  {
    about: ['ACTIVITY', '4b657374-6f76-4001-8000-000000000015'],
    by: 'velvetcrash',
    reason: 'SPAM',
    says: 'The link in it leads to a shop.',
    hours: 19,
  },
  { about: ['COMMENT', 'comment-rating-review-9-3'], by: 'bramblewick', reason: 'SPAM', hours: 22 },
  { about: ['PLAYLIST', 'playlist-6'], by: 'mild_panic', reason: 'OTHER', says: 'Is this legal at night?', hours: 26 },
  {
    about: TOUGE,
    by: 'PaperAnvil',
    reason: 'OTHER',
    says: 'I drew that mountain. Nobody asked me.',
    hours: 31,
    status: 'REVIEWING',
  },
  {
    about: ['STYLE_SOUND', '736f756e-6473-4000-8000-000000000003'],
    by: 'Marrowbone',
    reason: 'OTHER',
    says: 'Far too loud. My dog left the room.',
    hours: 40,
  },
  { about: post(340), by: 'Vantablanche', reason: 'VIOLENCE_OR_THREATS', hours: 47, status: 'REVIEWING' },
  { about: ['BLOG_POST', 'article-6'], by: 'half_a_biscuit', reason: 'MISINFORMATION', hours: 52 },
  { about: comment(306, 3), by: 'driftwood_dan', reason: 'SPAM', hours: 70, status: 'DISMISSED' },
  {
    about: comment(331, 1),
    by: 'Pomme_Rouge',
    reason: 'HATE_SPEECH',
    says: 'He wrote it under all of my posts until it was only “gg”.',
    hours: 75,
    status: 'RESOLVED',
    removed: true,
  },
  { about: post(333), by: GUEST, reason: 'SEXUAL_OR_EXPLICIT', hours: 98, status: 'DISMISSED' },
  {
    about: post(360),
    by: 'second_breakfast',
    reason: 'HARASSMENT_OR_BULLYING',
    says: 'That is my sister’s voice, and she said no.',
    hours: 122,
    status: 'RESOLVED',
    removed: true,
  },
  { about: ['USER_PROFILE', idOf('notmymain')], by: 'Jörg_spielt', reason: 'SPAM', hours: 150, status: 'RESOLVED' },
]

/**
 * Fractions work: 0.4 hours are 1,440,000 milliseconds, so that report is 24 minutes old.
 */
const ago = (now: number, hours: number) => new Date(now - hours * HOUR_MS).toISOString()

/**
 * Ids follow the position in the table, from report-1 for the newest, so a row put in between
 * renumbers all that come after it. The index also ends a guest's id, which makes the two guest
 * reports, at 7 and 17, come from different guests.
 */
export const sampleContentReports = (now: number): ContentReport[] =>
  reports.map(
    ({ about: [targetType, targetId], by, reason, says, hours, status = 'OPEN', removed = false }, index) => ({
      reportId: `report-${index + 1}`,
      targetType,
      targetId,
      reportReason: reason,
      reportDescription: says ?? null,
      reporterId: by === GUEST ? `${GUEST} 198.51.100.${index}` : idOf(by),
      createdAt: ago(now, hours),
      status,
      removed,
    }),
  )

/**
 * The player is the one acted upon, not the moderator. Actions against a player alone have no
 * content, but need an explicit undefined in its place if a note follows.
 */
type ActionSample = [type: string, hours: number, player: string, about?: Thing | undefined, note?: string]

/**
 * The names follow the outcome of the matching report: a resolved report with removed content has
 * a REMOVE action, one without has RESOLVE_REPORT. The hours stay below those of the report, as
 * with 28 against 31 for the style pack, or the decision would come before the report.
 */
const actions: readonly ActionSample[] = [
  ['REVIEW_REPORT', 28, 'Yukimi_雪見', TOUGE, 'Asked both for their drafts.'],
  ['REVIEW_REPORT', 44, 'AstraPlim', post(340)],
  ['DISMISS_REPORT', 69, 'half_a_biscuit', comment(306, 3), 'Long, but kind.'],
  ['WARN_USER', 73, 'Schnürsenkel', undefined, 'Leave her posts alone.'],
  ['REMOVE_COMMENT', 74, 'Schnürsenkel', comment(331, 1)],
  ['DISMISS_REPORT', 96, 'ねむい猫', post(333)],
  ['SUSPEND_USER', 119, 'lagspike_lou', undefined, 'Three days to read the rules.'],
  ['REMOVE_POST', 120, 'lagspike_lou', post(360), 'Recorded without consent.'],
  ['RESOLVE_REPORT', 146, 'notmymain', ['USER_PROFILE', idOf('notmymain')]],
  ['REINSTATE_USER', 190, 'Hexel', undefined, 'It was his brother.'],
  ['BAN_USER', 214, 'Hexel'],
  ['RESTORE_USER_CONTENT', 330, 'Marrowbone', undefined, 'The account is hers again.'],
  ['PURGE_USER_CONTENT', 352, 'Marrowbone'],
]

/** Oldest first. */
export const sampleModerationActions = (now: number): ModerationAction[] =>
  actions.toReversed().map(([actionType, hours, player, about, note], index) => ({
    actionId: `action-${index + 1}`,
    moderatorId: idOf('Kestrel'),
    actionType,
    targetUserId: idOf(player),
    targetContentType: about?.[0] ?? null,
    targetContentId: about?.[1] ?? null,
    note: note ?? null,
    createdAt: ago(now, hours),
  }))
