import type { RouteRecordNameGeneric } from 'vue-router'

/** Screens that fill the window: landing pages and editors. */
export const bareScreens: ReadonlySet<RouteRecordNameGeneric> = new Set<RouteRecordNameGeneric>([
  'home',
  'login',
  'creators',
  'creators-apply',
  'caption-studio',
  'style-pack-editor',
])

/** Before the first page is known there is nothing to frame either. */
export const isBareScreen = (name: RouteRecordNameGeneric | null) => !name || bareScreens.has(name)
