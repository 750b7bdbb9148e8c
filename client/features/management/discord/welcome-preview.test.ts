/*
 * Compares the preview's segments as one string, with `|` between them and brackets around
 * mentions and channels.
 */
import { expect, test } from 'vitest'
import { buildWelcomePreview } from './welcome-preview.ts'

const context = {
  memberName: 'NewMember',
  serverName: 'Kestova',
  memberCount: 1234,
  channels: [{ id: '7', name: 'rules' }],
  unknownChannel: 'unknown-channel',
}

// Two adjacent placeholders leave an empty text between them, which must not become a segment.
// Unknown or wrongly written ones stay plain text.
test.each([
  ['Hi {user}, {username}!', 'Hi |[@NewMember]|, |NewMember|!'],
  ['{server}{member_count}', 'Kestova|1234'],
  ['<#7><#123>', '[#rules]|[#unknown-channel]'],
  ['<@!42> <@&42>', '[@42]| |[@42]'],
  ['{Server} {name} <#x>', '{Server} {name} <#x>'],
  ['', ''],
])('"%s" is shown as %s', (message, expected) => {
  const segments = buildWelcomePreview(message, context)
  expect(segments.map(({ kind, text }) => (kind === 'text' ? text : `[${text}]`)).join('|')).toBe(expected)
})
