/*
 * Builds the choices for the frame of a template from an icon, a translated name and, for formats
 * with a fixed size, the dimensions.
 */
import { PACK_FORMATS, type PackFormat } from '../../../shared/style-packs/pack.ts'
import { frameSizeFor } from '../../../shared/style-packs/timing.ts'

const ICONS: Readonly<Record<PackFormat, string>> = {
  source: 'tabler-aspect-ratio',
  landscape: 'tabler-crop-landscape',
  portrait: 'tabler-crop-portrait',
  'portrait-fit': 'tabler-layout-distribute-horizontal',
  square: 'tabler-square',
  tall: 'tabler-rectangle-vertical',
}

/** The options for the frame, such as "Landscape · 1920×1080". Clips that keep their size have no numbers. */
export function frameSizeOptions(t: (key: string) => string) {
  return PACK_FORMATS.map((value) => {
    // The translation keys are in camel case, so the one format with a hyphen is mapped.
    const name = t(`pages.captures.stylePacks.editor.format.${value === 'portrait-fit' ? 'portraitFit' : value}`)
    // The zeros stand in for the clip's own size, so a format that keeps it comes back with a
    // width of 0.
    const { width, height } = frameSizeFor(value, { width: 0, height: 0 })
    return { value, icon: ICONS[value], label: width > 0 ? `${name} · ${width}×${height}` : name }
  })
}
