/*
 * Writes a timeline as an XML sequence that editing programs can import. Small builders put
 * together a tree of plain elements, and one recursive pass turns it into text. Escaping happens
 * only in that pass, so builders take raw text. Clips, files and links refer to one another by ids
 * made from item and track numbers, which count from 1. The video track comes first and describes
 * each file in full, and the audio tracks then mention it by id.
 */
import { basename } from 'node:path'
import { escapeMarkup } from '../../../shared/escape-markup.ts'
import {
  frameCount,
  frameSizeOf,
  markersOf,
  timelineRateOf,
  type AudioTrack,
  type ExportTimeline,
  type ExportTimelineItem,
  type FrameSize,
  type TimelineRate,
} from './export-timeline.ts'

interface XmlElement {
  name: string
  attributes: Readonly<Record<string, string>>
  content: string | readonly XmlElement[]
}

const element = (
  name: string,
  content: string | number | readonly XmlElement[],
  attributes: Readonly<Record<string, string>> = {},
): XmlElement => ({ name, attributes, content: typeof content === 'number' ? String(content) : content })

/** Characters that XML forbids, even escaped. With one of them in a title, no editor would open the file. */
const FORBIDDEN = /[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu
/**
 * Forbidden characters go before the markup is escaped. The pattern works on whole code points, so
 * an emoji stays while half a surrogate pair is removed.
 */
const xmlEscape = (text: string) => escapeMarkup(text.replace(FORBIDDEN, ''))

function renderXmlLines({ name, attributes, content }: XmlElement, depth = 0): string[] {
  const indent = '  '.repeat(depth)
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${xmlEscape(value)}"`)
  const start = `${indent}<${name}${written.join('')}`
  // Text stays on the line of its tags, since a line break or indent would become part of the
  // value. An empty string still gets a closing tag, and only an empty list gives a self-closing
  // element.
  if (typeof content === 'string') return [`${start}>${xmlEscape(content)}</${name}>`]
  if (content.length === 0) return [`${start}/>`]
  return [`${start}>`, ...content.flatMap((child) => renderXmlLines(child, depth + 1)), `${indent}</${name}>`]
}

/** The address by which editors find a file. */
export function fileUrl(path: string): string {
  const isWindowsPath = !path.startsWith('/') // elsewhere a name may hold a backslash
  // Each part is encoded by itself so that the slashes between them survive. A drive such as D: is
  // left alone, because encoding would turn its colon into %3A.
  const address = (isWindowsPath ? path.replaceAll('\\', '/') : path)
    .split('/')
    .map((part, index) => (index === 0 && /^[a-z]:$/i.test(part) ? part : encodeURIComponent(part)))
    .join('/')
  if (address.startsWith('//')) return `file:${address}`
  return `file://localhost${address.startsWith('/') ? '' : '/'}${address}`
}

const rateElement = ({ timebase, ntsc }: TimelineRate) =>
  element('rate', [element('timebase', timebase), element('ntsc', ntsc ? 'TRUE' : 'FALSE')])

const timecode = (rate: TimelineRate) =>
  element('timecode', [
    rateElement(rate),
    element('string', '00:00:00:00'),
    element('frame', 0),
    element('displayformat', 'NDF'),
  ])

const picture = (rate: TimelineRate, { width, height }: FrameSize) =>
  element('samplecharacteristics', [
    rateElement(rate),
    element('width', width),
    element('height', height),
    element('anamorphic', 'FALSE'),
    element('pixelaspectratio', 'square'),
    element('fielddominance', 'none'),
  ])

/**
 * The empty default covers a timeline without items or a first file without sound, where the
 * sequence still needs a format.
 */
const sound = ({ sampleRateHz = 48_000 }: AudioTrack = {}) =>
  element('samplecharacteristics', [element('depth', 16), element('samplerate', sampleRateHz)])

/**
 * Clips and the links to them both get their ids from these helpers. An id built by hand elsewhere
 * could stop matching.
 */
const fileId = (item: number) => `file-${item}`
const videoId = (item: number) => `clipitem-v${item}`
const audioId = (track: number, item: number) => `clipitem-a${track}-${item}`

/** The whole account of a file; further mentions give its id alone. */
function xmemlFileElement({ file }: ExportTimelineItem, number: number) {
  // The file is described at its own rate, not that of the timeline: ten seconds at 29.97 are 299
  // frames here, even where the clip around it lasts 600 frames at 60.
  const rate = timelineRateOf(file.fps)
  const audio = file.audioTracks.map((track) =>
    element('audio', [sound(track), element('channelcount', track.channels ?? 2)]),
  )
  return element(
    'file',
    [
      element('name', basename(file.filePath)),
      element('pathurl', fileUrl(file.filePath)),
      rateElement(rate),
      element('duration', frameCount(file.durationSec, rate)),
      timecode(rate),
      element('media', [element('video', [picture(rate, frameSizeOf(file))]), ...audio]),
    ],
    { id: fileId(number) },
  )
}

/** Ties the picture and the sounds of an item together, so that they move as one. */
function links(items: ExportTimeline['items'], number: number) {
  const link = (id: string, type: string, track: number, place: number) => [
    element('linkclipref', id),
    element('mediatype', type),
    element('trackindex', track),
    element('clipindex', place),
  ]
  const audio = items[number - 1]?.file.audioTracks.map((_, index) => {
    // A link needs the place of the clip within its own track, and files without that track leave
    // no gap there. If the first file has one sound and the second has two, the second file is
    // clip 2 on audio track 1 but clip 1 on audio track 2.
    const before = items.slice(0, number).filter(({ file }) => file.audioTracks.length > index)
    const linked = link(audioId(index + 1, number), 'audio', index + 1, before.length)
    return element('link', [...linked, element('groupindex', 1)])
  })
  // Every item has a picture clip, so on the video track its place is simply its number.
  return [element('link', link(videoId(number), 'video', 1, number)), ...(audio ?? [])]
}

/** Writes a timeline as the XML in which editing programs exchange sequences. */
export function compileXmeml(timeline: ExportTimeline): string {
  const { name, rate, items, durationFrames } = timeline
  const first = items[0]?.file

  // Start and end are places on the timeline, while in and out are places within the clip. All of
  // them count frames at the timeline's rate, and each file is used from its beginning.
  const clipItem = (id: string, item: ExportTimelineItem, number: number, about: readonly XmlElement[]) =>
    element(
      'clipitem',
      [
        element('name', basename(item.file.filePath)),
        element('enabled', 'TRUE'),
        element('duration', item.durationFrames),
        rateElement(rate),
        element('start', item.startFrame),
        element('end', item.startFrame + item.durationFrames),
        element('in', 0),
        element('out', item.durationFrames),
        ...about,
        ...links(items, number),
      ],
      { id },
    )

  const audioTrack = (track: number) =>
    element(
      'track',
      items.flatMap((item, index) => {
        // Items without this track are skipped, but the others keep their timeline number, so
        // their ids still match those in the links.
        if (item.file.audioTracks.length < track) return []
        const source = element('sourcetrack', [element('mediatype', 'audio'), element('trackindex', track)])
        const about = [element('file', [], { id: fileId(index + 1) }), source]
        return [clipItem(audioId(track, index + 1), item, index + 1, about)]
      }),
    )
  // The zero is for a timeline without items, where Math.max would otherwise give -Infinity.
  const audioTrackCount = Math.max(0, ...items.map(({ file }) => file.audioTracks.length))

  const sequence = [
    element('name', name),
    element('duration', durationFrames),
    rateElement(rate),
    timecode(rate),
    element('media', [
      element('video', [
        element('format', [picture(rate, frameSizeOf(first))]),
        element(
          'track',
          items.map((item, index) =>
            clipItem(videoId(index + 1), item, index + 1, [xmemlFileElement(item, index + 1)]),
          ),
        ),
      ]),
      element('audio', [
        element('numOutputChannels', 2),
        element('format', [sound(first?.audioTracks[0])]),
        ...Array.from({ length: audioTrackCount }, (_, index) => audioTrack(index + 1)),
      ]),
    ]),
    ...markersOf(timeline).map((marker) =>
      element('marker', [
        element('comment', ''),
        element('name', marker.name),
        element('in', marker.frame),
        element('out', -1),
      ]),
    ),
  ]
  const document = element('xmeml', [element('sequence', sequence, { id: 'sequence-1' })], { version: '4' })
  // The empty last entry ends the text with a line break.
  return ['<?xml version="1.0" encoding="UTF-8"?>', '<!DOCTYPE xmeml>', ...renderXmlLines(document), ''].join('\n')
}
