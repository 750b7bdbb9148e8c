import type { ManifestCaption } from '../records/clip-manifest.ts'
import type { ResolvedCaptionStyle } from './resolved-style.ts'

/** What the page that draws the captions of a clip gets, and gives back. */
export interface CaptionCanvas {
  /** Of the clip's picture. */
  width: number
  height: number
  style: ResolvedCaptionStyle
  /** The player's: Chinese and Japanese write some letters differently. */
  language: string
  fonts: readonly CaptionCanvasFont[]
}

interface CaptionCanvasFont {
  family: string
  weight: number
  /** The font's file, as base64. */
  data: string
}

/** A caption as it stands at one moment. */
export interface CaptionLook {
  cue: ManifestCaption
  /** The index of the highlighted word. */
  spokenWord?: number | undefined
  /** Given while it comes or goes. */
  motion?: CaptionMotion | undefined
}

export interface CaptionMotion {
  opacity: number
  scale: number
  /** How far below its final place it is, in pixels of the usual frame. */
  below: number
}

/** A part of the picture's canvas, as a PNG file in base64. */
export interface DrawnCaption {
  png: string
  x: number
  y: number
}
