import type { Store } from '../data/store.ts'

/** Settings that clients ask for by name, such as the oldest supported version. */
export const openConfig = (store: Store) =>
  store.table<{ key: string; value: string }>(
    'config',
    ({ key }) => key,
    () => [
      { key: 'FRONTEND_VERSION', value: '3.0.0' },
      { key: 'PROMO_MESSAGE', value: '' },
    ],
  )
