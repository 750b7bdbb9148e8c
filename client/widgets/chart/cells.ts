import type { Chart, Plugin } from 'chart.js'
import type { ChartSeries } from './chart-picture.ts'

/** The distance between rows of blocks, and the height of a block, in pixels. */
const [ROW, CELL] = [6, 3]
const WIDEST_BAR = 40
const BRIDGED = 0.4

export interface CellPainting {
  readonly series: readonly ChartSeries[]
  readonly bars: boolean
  /** The colours of the series in a form for the canvas, then those of the blocks below lines. */
  readonly colors: readonly string[]
  readonly dim: string
  readonly lit: string
  /** The index of the day under the pointer, or -1. */
  at: number
}

interface Column {
  readonly left: number
  readonly width: number
}

/** Rounded to whole pixels, so that all edges are sharp. The gap between narrow columns is smaller. */
function columnOf(left: number, right: number): Column {
  const [start, end] = [Math.round(left), Math.round(right)]
  const gap = Math.min(3, Math.max(1, Math.round((right - left) / 8)))
  return { left: start, width: Math.max(1, end - start - gap) }
}

const narrower = ({ left, width }: Column): Column => {
  const inset = Math.floor(width / 4)
  return { left: left + inset, width: width - 2 * inset }
}

/** Draws lines as steps of blocks and bars as stacks of them, instead of the library's own drawing. */
export const cells = (painting: () => CellPainting): Plugin => ({
  id: 'cells',
  beforeDatasetsDraw(chart) {
    const { series, bars, colors } = painting()
    for (const [index, each] of series.entries()) {
      const color = colors[index] ?? ''
      if (bars) drawBars(chart, index, series.length, color)
      else drawSteps(chart, index, each, color, painting())
    }
    return false
  },
})

function drawSteps(chart: Chart, index: number, series: ChartSeries, color: string, { dim, lit, at }: CellPainting) {
  const { ctx, chartArea } = chart
  const points = chart.getDatasetMeta(index).data
  const pitch = chartArea.width / points.length
  const last = series.values.findLastIndex((value) => value !== null)
  let rows = 0
  for (const [place, value] of series.values.entries()) {
    if (value !== null) rows = rowsUpTo(points[place]?.y, chartArea.bottom)
    // Where a value is missing, the line continues at the last height, but paler.
    if (rows === 0 || place > last) continue
    const whole = columnOf(chartArea.left + place * pitch, chartArea.left + (place + 1) * pitch)
    const column = series.dashed ? narrower(whole) : whole
    if (series.filled) {
      ctx.fillStyle = place === at ? lit : dim
      for (let row = 1; row < rows; row++) drawCell(ctx, column, chartArea.bottom - row * ROW)
    }
    ctx.globalAlpha = value === null ? BRIDGED : 1
    ctx.fillStyle = color
    drawCell(ctx, column, chartArea.bottom - rows * ROW)
    ctx.globalAlpha = 1
  }
}

function drawBars(chart: Chart, index: number, count: number, color: string) {
  const { ctx, chartArea } = chart
  const points = chart.getDatasetMeta(index).data
  const pitch = chartArea.width / points.length
  const width = Math.min(WIDEST_BAR, pitch / (count + 1))
  ctx.fillStyle = color
  for (const [place, { y }] of points.entries()) {
    if (Number.isNaN(y)) continue
    const left = chartArea.left + (place + 0.5) * pitch + (index - count / 2) * width
    for (let row = 1; row <= rowsUpTo(y, chartArea.bottom); row++) {
      drawCell(ctx, columnOf(left, left + width), chartArea.bottom - row * ROW)
    }
  }
}

/** Even the smallest value gets one block. */
const rowsUpTo = (y = 0, bottom: number) => Math.max(1, Math.round((bottom - y) / ROW))

const drawCell = (context: CanvasRenderingContext2D, { left, width }: Column, top: number) =>
  context.fillRect(left, Math.round(top), width, CELL)
