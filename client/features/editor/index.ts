export { default as MediaLightbox } from './MediaLightbox.vue'
export type {
  ExportRequest,
  ExportTarget,
  FileEdit,
  LibraryEntry,
  LightboxApi,
  LightboxEvents,
  LightboxProps,
  Progress,
  TrimRequest,
} from './lightbox.ts'
