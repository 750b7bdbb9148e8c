/*
 * Checks the timeline model and the formats written from it: XML, marker lists, subtitles and an
 * After Effects script. Small builders supply a plain ten-second clip and a plain moment, and each
 * test overrides only the facts it is about. Most timelines run at 60 frames a second, so one clip
 * spans 600 frames. The XML is parsed again and the script is run against a fake host, so these
 * tests look at what a reader gets and not just at the text.
 */
import { runInNewContext } from 'node:vm'
import { Window } from 'happy-dom'
import { expect, test } from 'vitest'
import { compileAfterEffectsScript } from './after-effects-script.ts'
import { compileEdlMarkers } from './edl-markers.ts'
import {
  buildExportTimeline,
  frameCount,
  markersOf,
  singleItemTimeline,
  sourceFilesTimeline,
  timelineRateOf,
  type ExportMoment,
  type ExportSubclip,
} from './export-timeline.ts'
import { handoffMarkerName } from './marker-names.ts'
import { compileSrtMarkers } from './srt-markers.ts'
import { compileXmeml, fileUrl } from './xmeml.ts'

/**
 * The spaces around the title are deliberate: expected names such as "#2 Clip - Ranked" show that
 * they are trimmed.
 */
const source = { clipId: 'clip', fileName: 'clip.mp4', title: ' Ranked ', capturedAt: '', startSec: 0, endSec: 10 }
/**
 * Without moments a clip gets a single marker at its start, named after its rank and title.
 */
const subclip = (facts: Partial<ExportSubclip> = {}): ExportSubclip => ({
  filePath: '/videos/clip.mp4',
  durationSec: 10,
  audioTracks: [{}],
  rank: 1,
  source,
  cut: 'copy',
  moments: [],
  ...facts,
})
const moment = (offsetSec: number, facts: Partial<ExportMoment> = {}): ExportMoment => ({
  offsetSec,
  sourceAtSec: offsetSec,
  category: 'kill',
  headline: false,
  ...facts,
})
const at60 = timelineRateOf(60)
const sixty = (...subclips: ExportSubclip[]) => buildExportTimeline('Evening', subclips, at60)

// Part frames are dropped: ten seconds at 30000/1001 frames a second are 299.7 frames, so 299 are
// expected. An unknown rate counts as 60, and 14.5 becomes a whole 15.
test.each([
  [undefined, 60, false, 600],
  [30, 30, false, 300],
  [29.97, 30, true, 299],
  [59.94, 60, true, 599],
  [23.98, 24, true, 239],
  [14.5, 15, false, 150],
])('%s frames a second', (fps, timebase, ntsc, framesIn10Sec) => {
  const rate = timelineRateOf(fps)
  expect([rate, frameCount(10, rate)]).toEqual([{ timebase, ntsc }, framesIn10Sec])
})

// Moments outside the file are pulled to its first or last frame: -2 seconds gives frame 0, and 31
// seconds gives 599. The one at 1.005 seconds is frame 60.3, so it shares frame 60 with the one at
// 1 second.
test('every moment has its marker inside its file, and those of one frame share it', () => {
  const timeline = sixty(
    subclip({
      moments: [
        moment(31),
        moment(1.005, { category: 'ace', headline: true }),
        moment(1, { label: '1v2 clutch' }),
        moment(-2),
      ],
    }),
    subclip({ rank: 2 }),
    subclip({ rank: 3, source: { ...source, title: ' ' } }),
  )
  // A shared marker joins its names in order of time, not of input, and takes the category of the
  // earlier moment. The blank title of the third clip leaves just its rank and kind.
  expect(markersOf(timeline)).toEqual([
    { frame: 0, name: 'Kill', category: 'kill' },
    { frame: 60, name: 'Kill - 1v2 clutch + #1 Ace', category: 'kill' },
    { frame: 599, name: 'Kill', category: 'kill' },
    { frame: 600, name: '#2 Clip - Ranked', category: 'clip' },
    { frame: 1200, name: '#3 Clip', category: 'clip' },
  ])
})

// The two files cover 20 seconds, so -1 and 20 both fall outside and are left out. The marker at
// 12 seconds lies 2 seconds into the second file, at frame 720. Taken alone, that file starts from
// zero again, and its subtitle begins at 2 seconds.
test('markers of several source files count from the first one on', () => {
  const markers = [-1, 2, 12, 20].map((offsetSec) => ({
    offsetSec,
    name: `at ${offsetSec}`,
    category: 'kill' as const,
  }))
  const timeline = sourceFilesTimeline('Stream', [subclip(), subclip()], markers, at60)
  expect(timeline.items.map((item) => item.markers.map(({ frame }) => frame))).toEqual([[120], [720]])
  const second = timeline.items[1]
  expect(second && compileSrtMarkers(singleItemTimeline(timeline, second))).toBe(
    '1\r\n00:00:02,000 --> 00:00:04,000\r\nat 12\r\n',
  )
})

test.each([
  ['hotkey', 'custom', ' nice ', 'Pinned — nice'],
  ['twitch-marker', 'custom', undefined, 'Twitch marker'],
  ['gep', 'kill', '1v3 clutch', 'Kill — Valorant (1v3 clutch)'],
  ['gep', 'first_blood', undefined, 'first blood — Valorant'],
  ['social', 'laughter', undefined, 'Laughter'],
] as const)('a %s moment %s labelled %s', (from, category, label, name) => {
  // The spread leaves the label key out altogether when there is no label, instead of passing it
  // as undefined.
  expect(handoffMarkerName({ source: from, category, ...(label && { label }) }, 'Valorant')).toBe(name)
})

// Raw strings keep the backslashes as typed. They separate folders in the first two paths, but in
// the third, which starts with a slash, one belongs to a file name and must come out as %5C.
test.each([
  [String.raw`D:\Exports\Week 1\01_ace.mp4`, 'file://localhost/D:/Exports/Week%201/01_ace.mp4'],
  [String.raw`\\nas\share\a b.mp4`, 'file://nas/share/a%20b.mp4'],
  [String.raw`/home/me/50% & a\b é.mp4`, 'file://localhost/home/me/50%25%20%26%20a%5Cb%20%C3%A9.mp4'],
])('the address of %s', (path, url) => expect(fileUrl(path)).toBe(url))

test('another program reads the timeline: its clips, their files, sounds and links', () => {
  const text = compileXmeml(
    sixty(
      subclip({ filePath: `/videos/<it's> & "so".mp4`, audioTracks: [{ channels: 1 }, { sampleRateHz: 44_100 }] }),
      subclip({ fps: 29.97, moments: [moment(2, { label: 'bell \u0007 \uD800 and 🎮' })] }),
    ),
  )
  // oxlint-disable-next-line no-control-regex -- these are what no reader takes
  expect(text).not.toMatch(/[\0-\u0008]|\p{Surrogate}/u)
  // The inner new makes the window, and the outer one makes a parser from the class that window
  // holds.
  const document = new new Window().DOMParser().parseFromString(text, 'text/xml')
  const textsOf = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent)
  expect(textsOf('parsererror')).toEqual([])
  expect(textsOf('video > track > clipitem > name')).toEqual([`<it's> & "so".mp4`, 'clip.mp4'])
  // The control character and the lone surrogate disappear, but the three spaces around them stay.
  // The emoji is a proper surrogate pair and survives.
  expect(textsOf('sequence > marker > name')).toEqual(['#1 Clip - Ranked', 'Kill - bell   and 🎮'])
  const audioIds = [...document.querySelectorAll('audio > track > clipitem')].map(({ id }) => id)
  // Only the first clip has a second sound, so the second audio track holds one item.
  expect(audioIds).toEqual(['clipitem-a1-1', 'clipitem-a1-2', 'clipitem-a2-1'])
  expect(textsOf('#clipitem-v2 > link > clipindex')).toEqual(['2', '2'])
  // The file keeps its own rate on a timeline of another.
  expect(textsOf('#clipitem-v2 > duration, #file-2 > duration')).toEqual(['600', '299'])
  expect(textsOf('#file-2 > rate > ntsc')).toEqual(['TRUE'])
})

test('markers for Resolve have plain names, colours and whole timecodes', () => {
  // The second name has nothing that can be written plainly, so "Marker" is expected in its place.
  // A bar would separate fields in the output, so the one in the first name becomes a slash.
  const moments = [moment(0, { category: 'match_win', name: 'Pinned — café | 2' }), moment(3665, { name: '🎮' })]
  const timeline = buildExportTimeline('Große Soirée', [subclip({ durationSec: 4000, moments })], timelineRateOf(29.97))
  // Timecodes start at one hour and count 30 frames to each second. 3665 seconds at 29.97 are
  // 109840 frames, which is 3661 seconds and 10 frames, hence 02:01:01:10.
  expect(compileEdlMarkers(timeline).split('\r\n')).toEqual([
    'TITLE: Grosse Soiree',
    'FCM: NON-DROP FRAME',
    '',
    '001  001      V     C        01:00:00:00 01:00:00:01 01:00:00:00 01:00:00:01  ',
    ' |C:ResolveColorGreen |M:Pinned cafe / 2 |D:1',
    '',
    '002  001      V     C        02:01:01:10 02:01:01:11 02:01:01:10 02:01:01:11  ',
    ' |C:ResolveColorYellow |M:Marker |D:1',
    '',
  ])
})

// The first cue is cut short by the second, the second lasts its full two seconds, and the third
// stops with the file at 10 seconds.
test('subtitles end where the next one or the file does', () => {
  const moments = [moment(1.5), moment(2.5, { name: 'two\r\nlines' }), moment(9.5)]
  expect(compileSrtMarkers(sixty(subclip({ moments }))).split('\r\n\r\n')).toEqual([
    '1\r\n00:00:01,500 --> 00:00:02,500\r\nKill',
    '2\r\n00:00:02,500 --> 00:00:04,500\r\ntwo lines',
    '3\r\n00:00:09,500 --> 00:00:10,000\r\nKill\r\n',
  ])
})

// The clips start at 0, 10200, 10500 and 11100 seconds. Three hours are 10800, so the last one
// starts too late and is named in no list of failures.
test('After Effects imports what it finds, names what it does not, and stops at three hours', () => {
  const timeline = sixty(
    subclip({ filePath: '/exported/50% é.mp4', durationSec: 10_200, moments: [moment(1)] }),
    subclip({ filePath: '/exported/gone.mp4', durationSec: 300 }),
    subclip({ filePath: '/exported/broken.mp4', durationSec: 600 }),
    subclip({ filePath: '/exported/late.mp4', durationSec: 60 }),
  )
  const script = compileAfterEffectsScript(timeline)
  // Line feeds and printable ASCII only, so the é in the path has to be written as an escape.
  expect(script).toMatch(/^[\n -~]*$/)

  const layers: { path: string; startTime?: number; outPoint?: number }[] = []
  const markers: unknown[] = []
  const alerts: string[] = []
  const steps: string[] = []
  class File {
    path: string
    fsName = '/moved'
    constructor(uri: string) {
      this.path = decodeURI(uri)
    }
    get parent() {
      return new File('/moved')
    }
    get exists() {
      // One file exists only beside the script and the other only where it was exported, so the
      // script has to try both places.
      return ['/moved/50% é.mp4', '/exported/broken.mp4'].includes(this.path)
    }
  }
  class ImportOptions {
    file: File
    constructor(file: File) {
      this.file = file
    }
  }
  const comp = {
    layers: {
      add(footage: { path: string }) {
        const layer = { path: footage.path }
        layers.push(layer)
        // The recorded object is also the one handed back, so the start and end that the script
        // sets later show up in layers.
        return layer
      },
    },
    markerProperty: { setValueAtTime: (time: number, marker: object) => markers.push({ time, ...marker }) },
    openInViewer: () => steps.push('viewer'),
  }
  runInNewContext(script, {
    $: { fileName: '/moved/timeline.jsx' },
    File,
    ImportOptions,
    MarkerValue: class {
      comment: string
      constructor(comment: string) {
        this.comment = comment
      }
    },
    alert: (text: string) => alerts.push(text),
    app: {
      beginUndoGroup: (name: string) => steps.push(name),
      endUndoGroup: () => steps.push('end'),
      project: {
        items: { addFolder: () => ({}), addComp: () => comp },
        importFile({ file }: ImportOptions) {
          // The script must catch this error itself, or it would never reach the alert that lists
          // the file.
          if (file.path.includes('broken')) throw new Error('no such codec')
          return { path: file.path }
        },
      },
    },
  })
  expect(layers).toEqual([{ path: '/moved/50% é.mp4', startTime: 0, outPoint: 10_200 }])
  // The second marker belongs to gone.mp4: a clip whose file is missing still keeps its marker.
  expect(markers.slice(0, 2)).toEqual([
    { time: 1, comment: 'Kill', label: 2 },
    { time: 10_200, comment: '#1 Clip - Ranked', label: 8 },
  ])
  // The undo group is closed before the viewer opens, even though one import has failed.
  expect(steps).toEqual(['Import Evening', 'end', 'viewer'])
  expect(alerts).toEqual([
    'Not found beside this script or where Kestova exported it:\ngone.mp4\n\n' +
      'After Effects could not import:\nbroken.mp4\n\n' +
      'After Effects comps stop at 3 hours, so everything after that was left off.',
  ])
})
