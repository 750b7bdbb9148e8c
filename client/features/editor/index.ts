export type {
  ExportRequest,
  ExportTarget,
  FileEdit,
  LibraryEntry,
  LightboxApi,
  LightboxEvents,
  LightboxProps,
  Progress,
  SectionsRequest,
  TrimRequest,
} from './lightbox.ts'
export { nextUserMarker, userMarkersOf } from './markers/use-clip-markers.ts'
export { default as MediaLightbox } from './MediaLightbox.vue'
export { fitInside, WIDE } from './player/stage-fit.ts'
export { useEditorPlayer, type EditorPlayer } from './player/use-editor-player.ts'
export { streamSessionsApi } from './stream-sessions-api.ts'
export * from './timeline/filmstrip-tiles.ts'
export * from './timeline/span.ts'
export { default as TimelineFilmstrip } from './timeline/TimelineFilmstrip.vue'
export { default as TimelineHandle } from './timeline/TimelineHandle.vue'
export { default as TimelineMarkerRow } from './timeline/TimelineMarkerRow.vue'
export { default as TimelinePlayhead } from './timeline/TimelinePlayhead.vue'
export { default as TimelineSpan } from './timeline/TimelineSpan.vue'
export { useFilmstripTiles } from './timeline/use-filmstrip-tiles.ts'
export { useScrubPointer } from './timeline/use-scrub-pointer.ts'
export { useTrim, type Trim } from './trim/use-trim.ts'
export type { CutSection, IndexedSection } from './vod/cut-sections.ts'
export { default as SocialScanChoiceDialog } from './vod/SocialScanChoiceDialog.vue'
export { navigateWithTransition } from './view-transition.ts'
