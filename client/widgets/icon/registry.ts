/*
 * Joins the Tabler and pixel icons in one map and looks them up by name, either with undefined for
 * an unknown name or with a person in its place.
 */
import type { Component } from 'vue'
import { pixelIcons } from './pixel-icons.ts'
import { lastTablerIcons, tablerIcons } from './tabler-icons.ts'

const FALLBACK_NAME = 'tabler-user'

/**
 * The order here is the order of `getIconNames`. If a name came twice, it would keep its first
 * place but get the later component.
 */
const iconMap: ReadonlyMap<string, Component> = new Map<string, Component>([
  ...tablerIcons,
  ...[...pixelIcons].map(([name, glyph]) => [`pixel-${name}`, glyph] as const),
  ...lastTablerIcons,
])

const getIcon = (name: string | undefined) => (name ? iconMap.get(name) : undefined)

/** Records and texts contain icons by name. This finds the icon for a name. */
export const useIconRegistry = () => ({
  iconMap,
  getIcon,
  getIconComponent: getIcon,
  hasIcon: (name: string) => iconMap.has(name),
  getIconNames: () => [...iconMap.keys()],
  getTablerIconName: (name: string) => (iconMap.has(name) ? name : FALLBACK_NAME),
})

export const resolveIcon = (name: string | undefined) => getIcon(name) ?? iconMap.get(FALLBACK_NAME)
