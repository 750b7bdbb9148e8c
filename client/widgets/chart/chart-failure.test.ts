/*
 * Mounts two charts whose drawing code fails to load at first, then retries from one of them and
 * expects both to be drawn.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { testI18n } from '../../test/i18n.ts'
import KestovaChart from '../KestovaChart.vue'

/**
 * Hoisted like `vi.mock` itself, which moves above the imports and whose factory uses these
 * values.
 */
const drawChart = vi.hoisted(() => vi.fn<() => object>())
const library = vi.hoisted(() => ({ isThere: false }))
vi.mock('./draw-chart.ts', () => {
  // `isThere` is read when the module is imported, so the first attempt fails and the retry
  // succeeds.
  if (!library.isThere) throw new Error('offline')
  return { drawChart }
})

test('charts whose code could not be loaded say so, and all are drawn once one has loaded it', async () => {
  const charts = ['Growth', 'Retention'].map((label) =>
    mount(KestovaChart, { props: { label, labels: [], series: [] }, global: { plugins: [testI18n()] } }),
  )
  await vi.waitFor(() => expect(charts[0]!.text()).toContain('This chart couldn’t be loaded.'))
  library.isThere = true
  await charts[0]!.get('button').trigger('click')
  await vi.waitFor(() => expect(drawChart).toHaveBeenCalledTimes(2))
  await flushPromises()
  expect(charts[1]!.text()).toBe('')
})
