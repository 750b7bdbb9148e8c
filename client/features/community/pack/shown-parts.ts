/*
 * Turns an unchecked template definition into lists of elements and triggers for display. Entries
 * are first narrowed to records, then each field is checked, so malformed input gives shorter
 * lists or empty texts instead of an error. Sounds are read only to name what a trigger refers to.
 */
import { isRecord } from '../../../../shared/is-record.ts'
import type { TriggerCondition } from '../../../../shared/style-packs/pack.ts'
import { isElementType } from '../../../domain/style-packs/pack-display.ts'
import { isKnownCondition } from '../../../domain/style-packs/trigger-display.ts'

export interface ShownElement {
  id: string
  name: string
  type: string
  icon?: string
}

export interface ShownTrigger {
  on: TriggerCondition
  names: string
  durationSec?: number
}

const recordsIn = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : [])
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The parts of a template that the page lists. The definition comes from its author and may have any form. */
export function shownParts(definition: Readonly<Record<string, unknown>> | undefined) {
  const elements = recordsIn(definition?.['elements'])
    .filter(({ type }) => isElementType(type))
    .map(({ id, name, type, icon }): ShownElement => ({
      id: textOf(id),
      name: textOf(name),
      type: textOf(type),
      ...(typeof icon === 'string' && { icon }),
    }))
  const sounds = recordsIn(definition?.['sounds']).map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }))
  // Elements come before sounds if both have the id. An unknown id is shown itself, while a part
  // with an empty name stays empty and is filtered out below.
  const nameOf = (id: unknown) => [...elements, ...sounds].find((part) => part.id === id)?.name ?? textOf(id)
  const triggers = recordsIn(definition?.['triggers']).flatMap(({ on, elementIds, durationSec }): ShownTrigger[] => {
    if (!isKnownCondition(on)) return []
    const names = (Array.isArray(elementIds) ? elementIds : []).map(nameOf).filter(Boolean).join(', ')
    // durationSec is left out entirely unless it is a number.
    return [{ on, names, ...(typeof durationSec === 'number' && { durationSec }) }]
  })
  return { elements, triggers }
}
