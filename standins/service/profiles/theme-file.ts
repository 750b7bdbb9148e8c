/*
 * Turns an exported YAML theme into a name and the looks that may be stored. Fields are judged one
 * by one, so a bad value costs only that field. Text that can't be parsed, has no theme mapping or
 * holds no usable field is refused with the same error.
 */
import { parse } from 'yaml'
import { z } from 'zod'
import { Refusal } from '../http/refusal.ts'
import { themeLooks, type ThemeLooks } from './theme.ts'

const MAX_NAME = 40

const fileShape = z.object({
  name: z.string().trim().catch(''),
  theme: z.record(z.string(), z.unknown()),
})

/**
 * The name is checked separately because the schema ignores unknown fields and would report
 * success for them.
 */
const isKept = ([field, value]: [string, unknown]) =>
  Object.hasOwn(themeLooks.shape, field) && themeLooks.safeParse({ [field]: value }).success

/**
 * Reads a theme from an exported file. Also returns the names of fields that were ignored, because they are unknown or
 * not allowed.
 */
export function readThemeFile(yaml: string) {
  const file = fileShape.safeParse(parseYaml(yaml))
  if (!file.success) throw notATheme()
  const { name, theme: given } = file.data
  const fields = Object.entries(given)
  const kept = fields.filter(isKept)
  if (kept.length === 0) throw notATheme()
  return {
    name: name.slice(0, MAX_NAME).trim() || 'Imported theme',
    theme: Object.fromEntries(kept) as ThemeLooks,
    droppedFields: fields.filter((field) => !isKept(field)).map(([field]) => field),
  }
}

const notATheme = () => new Refusal(400, 'NOT_A_THEME', 'This is no theme')

function parseYaml(text: string): unknown {
  try {
    return parse(text)
  } catch {
    throw notATheme()
  }
}
