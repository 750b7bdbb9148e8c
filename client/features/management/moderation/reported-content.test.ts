import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import type { ReportDetail } from './moderation-api.ts'
import ReportedContent from './ReportedContent.vue'

const author = { userId: '7', displayName: 'a/b' }
const about = (targetType: string, more = {}) => ({
  reportedContentSummary: { targetType, targetId: '1?x', authorUserId: '7', authorDisplayName: 'a/b', ...more },
})

test.each([
  ['a playlist', about('PLAYLIST'), 'View content', ['/playlists/1%3Fx']],
  ['a review', about('RATING'), 'View via author', ['/profile/a%2Fb']],
  ['a review of nobody', about('RATING', { authorDisplayName: null }), 'No direct link', []],
  ['a sound without a file', about('STYLE_SOUND'), 'No direct link', []],
  ['something that is gone', {}, 'no longer available', []],
  [
    'a comment on a post',
    { reportedComment: { author, body: 'gg', gifUrl: 'javascript:alert(1)', parentPost: { author, caption: '' } } },
    'On post a/b: —',
    [],
  ],
  [
    'a reply elsewhere',
    { reportedComment: { author, parentContent: { targetType: 'RATING', targetId: '5' } } },
    'In reply to — (RATING 5)',
    [],
  ],
])('%s is shown with its kind, and only has a link if it has a page', (_name, content, words, links) => {
  fakeService({})
  const detail = { contentDeleted: false, ...content } as unknown as ReportDetail
  const shown = mount(ReportedContent, { props: { detail }, global: { plugins: [testI18n()] } })
  expect(shown.text()).toContain(words)
  expect(shown.findAll('a').map((link) => link.attributes('href'))).toEqual(links)
})
