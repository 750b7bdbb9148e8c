import { looseEvents } from './bridge.ts'
import { looseEnglish } from './english.ts'
import { looseExports } from './exports.ts'
import { looseFiles } from './files.ts'
import { looseIcons } from './icons.ts'
import { loosePackages } from './packages.ts'
import { looseSections } from './sections.ts'
import { looseCalls } from './service-calls.ts'
import { looseSettings } from './settings.ts'
import { looseTexts } from './texts.ts'

/** Finds forgotten steps that neither the compiler nor the linter notices, and says how to complete them. */
const ends = [
  looseFiles,
  looseExports,
  loosePackages,
  looseEvents,
  looseSettings,
  looseIcons,
  looseTexts,
  looseEnglish,
  looseSections,
  looseCalls,
].flatMap((find) => find())
for (const end of ends) console.log(end)
process.exitCode = ends.length > 0 ? 1 : 0
