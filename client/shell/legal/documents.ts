/*
 * Lays out the three legal documents as data: only keys are named here, while the words stand in
 * the text files. Small helpers build the keys from a section's name by fixed endings, so a
 * renamed helper ending or section name needs the same change in the texts. Order in the arrays is
 * the order of reading.
 */
import type { TextSection } from '../../i18n/index.ts'

/**
 * The legal documents as lists of text keys, in reading order: a heading, with paragraphs and bullet lists below it.
 */
export interface LegalDocument {
  texts: TextSection
  intro: readonly string[]
  sections: readonly LegalSection[]
  closing?: string
}

/**
 * Blocks may be empty, which leaves a heading alone, as with 'infoCollectTitle'.
 */
interface LegalSection {
  title: string
  /** A list stands for bullets. */
  blocks: readonly (string | readonly string[])[]
}

/**
 * Counts from 1: numbered('item', 3) gives item1, item2 and item3.
 */
const numbered = (name: string, count: number) => Array.from({ length: count }, (_, index) => `${name}${index + 1}`)

/**
 * Terms whose section is more than one paragraph, by section number. A section that is not listed
 * here falls back to a single 'content'.
 */
const TOS_LISTS: Readonly<Record<number, LegalSection['blocks']>> = {
  3: ['intro1', numbered('prohibited', 4), 'intro2', numbered('conduct', 6)],
  5: [numbered('item', 5)],
  6: [numbered('item', 5)],
  11: ['intro', numbered('item', 5)],
}
/**
 * Puts the section in front of each key, also inside bullet lists: in section 11, 'intro' becomes
 * 'section11.intro' and 'item1' becomes 'section11.item1'.
 */
const within = (section: string) => (block: string | readonly string[]) =>
  typeof block === 'string' ? `${section}.${block}` : block.map((name) => `${section}.${name}`)

/** A heading and the one paragraph that goes with it. */
const plain = (name: string): LegalSection => ({ title: `${name}Title`, blocks: [`${name}Content`] })
/**
 * An introduction followed by one bullet list: list('scope', 'GameJams') gives scopeTitle,
 * scopeIntro and the bullet scopeGameJams.
 */
const list = (name: string, ...items: string[]): LegalSection => ({
  title: `${name}Title`,
  blocks: [`${name}Intro`, items.map((item) => `${name}${item}`)],
})

/**
 * The numbers are part of the keys and not positions: the list goes from 14 to 16, so section16
 * stands fifteenth. Renumbering would point to other texts.
 */
export const termsOfService: LegalDocument = {
  texts: 'tos',
  intro: ['welcome'],
  sections: [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 18].map((number) => ({
    title: `section${number}.title`,
    blocks: (TOS_LISTS[number] ?? ['content']).map(within(`section${number}`)),
  })),
  closing: 'agreement',
}

/**
 * Sections with two paragraphs are written out, since plain makes only one. The order of the
 * spread groups is that of the page.
 */
export const privacyPolicy: LegalDocument = {
  texts: 'privacy',
  intro: [],
  sections: [
    { title: 'introductionTitle', blocks: ['introductionContent', 'overwolfNotice'] },
    { title: 'infoCollectTitle', blocks: [] },
    plain('account'),
    { title: 'userContentTitle', blocks: ['userContentContent', 'guestReportsContent'] },
    ...['integrations', 'wishlist', 'browser', 'analytics', 'ai', 'emailPush', 'desktop', 'desktopMic'].map(plain),
    ...['desktopGameData', 'desktopThirdPartyClips', 'desktopAds', 'desktopAdsEmail', 'clipSharing'].map(plain),
    ...['assistants', 'careers'].map(plain),
    list('usage', 'Provide', 'Display', 'Enable', 'Communicate', 'Improve', 'Legal'),
    ...['sharing', 'publicContent', 'thirdParty', 'youtubeApi', 'security', 'retention', 'children'].map(plain),
    list('rights', 'Access', 'Correct', 'Delete', 'Portability', 'Object', 'Contact'),
    ...['regional', 'dataRevocation', 'changes', 'contactUs'].map(plain),
  ],
}

/**
 * Disqualification is written out because it has two introductions, each with its own bullets,
 * where list has room for one pair.
 */
export const contestPolicy: LegalDocument = {
  texts: 'contestPolicy',
  intro: [],
  sections: [
    plain('introduction'),
    list('scope', 'GameJams', 'Tournaments', 'Giveaways', 'Challenges'),
    plain('organizer'),
    list('thirdParty', 'NotAffiliated', 'SolePrize', 'NoPayments', 'HostDuties', 'NoImplying', 'Disputes', 'Report'),
    plain('participation'),
    plain('eligibility'),
    list('judging', 'Discretion', 'Criteria', 'Random', 'Final'),
    list('prizes', 'AsAnnounced', 'NoTransfer', 'Claim', 'Taxes', 'NoGuarantee'),
    plain('giveaways'),
    {
      title: 'disqualificationTitle',
      blocks: [
        'disqualificationIntro',
        ['AnyReason', 'NoExplanation', 'Timing'].map((name) => `disqualification${name}`),
        'disqualificationExamples',
        ['Violation', 'Conduct', 'Rules', 'Submission', 'Fraud'].map((name) => `disqualification${name}`),
      ],
    },
    ...['submissions', 'publicity', 'noRelationship', 'modifications', 'liability', 'acceptance', 'contact'].map(plain),
  ],
}
