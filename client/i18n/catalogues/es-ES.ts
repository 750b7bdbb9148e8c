/*
 * Merges the Spanish sections at build time, without management, metrics and legal texts.
 */
import { mergeSections } from '../sections.ts'

export default mergeSections(
  import.meta.glob(
    ['../es-ES/*.json', '!**/{pages.mgmt,pages.management,pages.metrics,privacy,tos,contestPolicy,legal}.json'],
    {
      eager: true,
      import: 'default',
    },
  ),
)
