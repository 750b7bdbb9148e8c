import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { programCode, root } from './sources.ts'

type Versions = Readonly<Record<string, string>>

/** Finds packages that are only there because another one needs them for now. */
export function loosePackages(): string[] {
  const { dependencies, devDependencies, optionalDependencies } = JSON.parse(
    readFileSync(join(root, 'package.json'), 'utf8'),
  ) as Record<'dependencies' | 'devDependencies' | 'optionalDependencies', Versions>
  const named = { ...dependencies, ...devDependencies, ...optionalDependencies }
  return programCode('client', 'desktop', 'shared', 'standins').flatMap(([path, code]) =>
    [...code.matchAll(/(?:\bfrom |\bimport[ (])'((?:@[\w.-]+\/)?\w[\w.-]*)[^':]*'/g)]
      .filter(([, name = '']) => !Object.hasOwn(named, name))
      .map(([, name]) => `${path} uses ${name}, which package.json doesn't name: npm install ${name}`),
  )
}
