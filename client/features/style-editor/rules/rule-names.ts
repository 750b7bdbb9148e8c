import { useI18n } from 'vue-i18n'
import type { MomentCategory } from '../../../../shared/moments.ts'
import type { TriggerCondition } from '../../../../shared/style-packs/pack.ts'

const LANES = 'pages.captures.stylePacks.editor.timeline.lanes'

/** The names of rules as players see them. */
export function useRuleNames() {
  const { t } = useI18n()

  /** A marker that has a name from the player is shown with that name. */
  const momentName = (category: MomentCategory, marker?: string) =>
    marker === undefined
      ? t(`desktop.settings.autoCaptureEvents.categories.${category}`)
      : t('pages.captures.stylePacks.editor.namedMarker', { name: marker })

  /** "Kill", "First 3s" */
  function ruleName(on: TriggerCondition): string {
    if ('moment' in on) return momentName(on.moment, on.marker)
    const [kind = '', value] = Object.entries(on)[0] ?? []
    const n = kind.endsWith('Pct') ? Math.round(Number(value) * 100) : Number(value)
    return t(`${LANES}.${kind}`, { n })
  }

  return { momentName, ruleName }
}
