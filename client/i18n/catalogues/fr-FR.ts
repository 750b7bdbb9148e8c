/*
 * Merges the French sections eagerly, leaving out management, metrics and legal texts.
 */
import { mergeSections } from '../sections.ts'

export default mergeSections(
  import.meta.glob(
    ['../fr-FR/*.json', '!**/{pages.mgmt,pages.management,pages.metrics,privacy,tos,contestPolicy,legal}.json'],
    {
      eager: true,
      import: 'default',
    },
  ),
)
