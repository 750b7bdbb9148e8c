/** The templates that come with the program, in the order in which they are shown. */
export const builtinPacks: ReadonlyMap<string, string> = new Map([
  [
    'neon',
    `id: neon
name: Neon
schemaVersion: 2
description: High-contrast violet callouts with karaoke captions.
tokens:
  accent: '#8B5CF6'
  text: '#FFFFFF'
  surface: '#0B0B14E0'
captions:
  fontFamily: Poppins
  fontSizePx: 62
  fontWeight: 700
  uppercase: true
  karaoke: true
  karaokeColor: '#8B5CF6'
  position: bottom
  marginVerticalPercent: 0.14
elements:
  - id: kill-badge
    name: Kill badge
    type: icon-badge-text
    anchor: bottom
    yPercent: -0.18
    sizeUnits: 104
    cornerRadiusUnits: 52
    fill: '#0B0B14E0'
    icon: tabler-skull
    iconColor: '#8B5CF6'
    enter: slide-up
    text: { content: '{label}', font: Poppins, sizeUnits: 44, uppercase: true }
  - id: multikill-count
    name: Multikill count
    type: text
    yPercent: -0.04
    enter: scale
    text: { content: '{count}', font: Poppins, sizeUnits: 190, color: '#8B5CF6' }
  - id: multikill-label
    name: Multikill label
    type: text
    yPercent: 0.12
    enter: slide-up
    text: { content: '{label}', font: Poppins, sizeUnits: 62, uppercase: true }
  - id: ace-burst
    name: Ace burst
    type: star
    yPercent: -0.04
    sizeUnits: 420
    rotationDeg: -8
    opacity: 0.85
    fill: '#8B5CF6'
    enter: scale
    exit: scale
  - id: victory-banner
    name: Victory banner
    type: icon-badge-text
    sizeUnits: 132
    cornerRadiusUnits: 66
    fill: '#0B0B14E0'
    stroke: { color: '#8B5CF6', widthUnits: 5 }
    icon: tabler-trophy
    iconColor: '#FACC15'
    enter: scale
    text: { content: '{label}', font: Poppins, sizeUnits: 58, uppercase: true }
  - id: handle-tag
    name: Handle tag
    type: text
    anchor: bottom-right
    xPercent: -0.04
    yPercent: -0.06
    text: { content: '{handle}', font: Poppins, sizeUnits: 40, weight: 600 }
triggers:
  - on: { moment: kill }
    elementIds: [kill-badge]
    durationSec: 2
  - on: { moment: multikill }
    elementIds: [multikill-count, multikill-label]
    durationSec: 2.5
  - on: { moment: ace }
    elementIds: [ace-burst, multikill-label]
    durationSec: 3
  - on: { moment: clutch }
    elementIds: [kill-badge]
    durationSec: 3
  - on: { moment: match_point }
    elementIds: [victory-banner]
    durationSec: 2
  - on: { moment: match_win }
    elementIds: [victory-banner]
    durationSec: 3.5
  - on: { lastSec: 5 }
    elementIds: [handle-tag]
    durationSec: 5
`,
  ],
  [
    'broadcast',
    `id: broadcast
name: Broadcast
schemaVersion: 2
description: Restrained scoreboard styling for team play.
tokens:
  accent: '#22D3EE'
  text: '#F8FAFC'
  surface: '#0F172AE6'
captions:
  fontFamily: Poppins
  fontSizePx: 46
  fontWeight: 400
  uppercase: false
  backgroundColor: '#000000'
  backgroundOpacity: 0.7
  position: bottom
  marginVerticalPercent: 0.06
elements:
  - id: lower-third-plate
    name: Lower third plate
    type: square
    anchor: bottom-left
    xPercent: 0.05
    yPercent: -0.1
    sizeUnits: 150
    cornerRadiusUnits: 16
    fill: '#0F172AE6'
    stroke: { color: '#22D3EE', widthUnits: 4 }
    enter: slide-right
  - id: lower-third-label
    name: Lower third label
    type: text
    anchor: bottom-left
    xPercent: 0.09
    yPercent: -0.14
    enter: slide-right
    text: { content: '{label}', font: Montserrat, sizeUnits: 54, weight: 600, uppercase: true, color: '#F8FAFC' }
  - id: event-badge
    name: Event badge
    type: icon-badge
    anchor: top-right
    xPercent: -0.05
    yPercent: 0.08
    sizeUnits: 128
    cornerRadiusUnits: 20
    fill: '#0F172AE6'
    icon: tabler-target
    iconColor: '#22D3EE'
    enter: scale
  - id: full-time-title
    name: Full time title
    type: text
    text: { content: '{label}', font: Montserrat, sizeUnits: 104, uppercase: true, color: '#F8FAFC' }
  - id: game-tag
    name: Game tag
    type: text
    anchor: top-left
    xPercent: 0.05
    yPercent: 0.07
    text: { content: '{game}', font: Montserrat, sizeUnits: 38, weight: 500, color: '#F8FAFC' }
triggers:
  - on: { moment: goal }
    elementIds: [lower-third-plate, lower-third-label]
    durationSec: 3
  - on: { moment: save }
    elementIds: [event-badge, lower-third-label]
    durationSec: 2.5
  - on: { moment: round_win }
    elementIds: [lower-third-plate, lower-third-label]
    durationSec: 3
  - on: { moment: match_point }
    elementIds: [event-badge]
    durationSec: 2.5
  - on: { moment: match_win }
    elementIds: [full-time-title]
    durationSec: 3.5
  - on: { fromStartSec: 0 }
    elementIds: [game-tag]
    durationSec: 4
`,
  ],
])
