import type { Store } from '../data/store.ts'

/** What clients ask the service for by name, such as the versions that are still welcome. */
export const openConfig = (store: Store) =>
  store.table<{ key: string; value: string }>(
    'config',
    ({ key }) => key,
    () => [
      { key: 'FRONTEND_VERSION', value: '3.0.0' },
      { key: 'PROMO_MESSAGE', value: '' },
    ],
  )
