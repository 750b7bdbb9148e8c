/*
 * Puts a picture onto a canvas with Chart.js and returns a handle to update, highlight, measure
 * and destroy it. Chart.js provides scales, layout and animation, while the `cells` plugin paints
 * the series itself. Both are fed from the same picture: the library gets labels and values, the
 * plugin gets a `painting` whose colours are already resolved. An update replaces that painting,
 * and a highlight changes it in place.
 */
import { CategoryScale, Chart, LinearScale, LineController, LineElement, PointElement } from 'chart.js'
import { motionReduced } from '../../core/screen/motion.ts'
import { cells, type CellPainting } from './cells.ts'
import type { ChartPicture } from './chart-picture.ts'

// Chart.js only knows what is registered. Bars need no controller of their own, as `cells` draws
// them from the points of a line chart.
Chart.register(CategoryScale, LinearScale, LineController, LineElement, PointElement)

const GROW_MS = 320
const FONT_PX = 12
const LABEL_GAP_PX = 10

export interface DrawnChart {
  update(picture: ChartPicture): void
  /** Highlights the blocks of this day; -1 for none. */
  light(place: number): void
  placeAt(x: number): number
  /** The middle of a day's column, in pixels from the left. */
  middleOf(place: number): number
  destroy(): void
}

const short = new Intl.NumberFormat('en-US', { notation: 'compact', maximumFractionDigits: 1 })

/** A canvas can't use the theme's CSS variables, so they are replaced by their colours. */
function resolved(canvas: HTMLElement, color: string) {
  // The browser does the work: a variable set as the element's own colour comes back from its
  // computed style as a plain colour.
  canvas.style.color = color
  const { color: known } = getComputedStyle(canvas)
  canvas.style.color = ''
  return known
}

function optionsOf(canvas: HTMLElement, { bars, unit, mostTicks, mostLabels, bare }: ChartPicture) {
  const ticks = {
    color: resolved(canvas, 'var(--color-faint)'),
    font: { family: getComputedStyle(canvas).fontFamily, size: FONT_PX },
  }
  return {
    responsive: true,
    maintainAspectRatio: false,
    animation: bare || motionReduced() ? (false as const) : { duration: GROW_MS },
    events: [],
    layout: { padding: bare ? 0 : { top: FONT_PX / 2 } },
    scales: {
      x: {
        display: !bare,
        offset: true,
        grid: { display: false },
        border: { display: false },
        ticks: {
          ...ticks,
          maxTicksLimit: mostLabels,
          maxRotation: 0,
          align: bars ? ('center' as const) : ('start' as const),
          autoSkipPadding: LABEL_GAP_PX,
        },
      },
      y: {
        display: !bare,
        position: 'right' as const,
        beginAtZero: true,
        grid: { color: resolved(canvas, 'var(--color-border)'), drawTicks: false },
        border: { display: false },
        ticks: {
          ...ticks,
          padding: 8,
          precision: 0,
          maxTicksLimit: mostTicks,
          callback: (value: number | string) => `${short.format(Number(value))}${unit}`,
        },
      },
    },
  }
}

/**
 * Copied, because the picture's arrays are readonly and Chart.js attaches its own bookkeeping to
 * the arrays it is given.
 */
const dataOf = ({ labels, series }: ChartPicture) => ({
  labels: [...labels],
  datasets: series.map(({ label, values }) => ({ label, data: [...values] })),
})

const paintingOf = (canvas: HTMLElement, { series, bars }: ChartPicture): CellPainting => ({
  series,
  bars,
  colors: series.map(({ color }) => resolved(canvas, color)),
  dim: resolved(canvas, 'var(--color-raised)'),
  lit: resolved(canvas, 'var(--color-muted)'),
  at: -1,
})

/** Imports the charting library, so this file is only loaded with the first chart. */
export function drawChart(canvas: HTMLCanvasElement, picture: ChartPicture): DrawnChart {
  // The plugin reads this variable anew whenever it draws, so `update` only has to replace it
  // before it calls `chart.update()`.
  let painting = paintingOf(canvas, picture)
  const chart = new Chart(canvas, {
    type: 'line',
    data: dataOf(picture),
    options: optionsOf(canvas, picture),
    plugins: [cells(() => painting)],
  })
  const pitch = () => chart.chartArea.width / Math.max(1, chart.data.labels?.length ?? 0)

  return {
    update(next) {
      painting = paintingOf(canvas, next)
      chart.data = dataOf(next)
      chart.options = optionsOf(canvas, next)
      chart.update()
    },
    light(place) {
      painting.at = place
      // A highlight changes neither data nor scales, so painting again is enough.
      chart.draw()
    },
    placeAt(x) {
      // If columns are 50 px wide and begin at 10, an x of 130 is in column 2. Positions beyond
      // either end count as the outermost day, and without labels the result is -1.
      const place = Math.floor((x - chart.chartArea.left) / pitch())
      return Math.min(Math.max(place, 0), (chart.data.labels?.length ?? 0) - 1)
    },
    middleOf: (place) => chart.chartArea.left + (place + 0.5) * pitch(),
    destroy: () => chart.destroy(),
  }
}
