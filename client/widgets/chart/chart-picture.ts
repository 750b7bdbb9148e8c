export interface ChartSeries {
  readonly label: string
  /** One for each label; nothing where there is none. */
  readonly values: readonly (number | null)[]
  /** As CSS says it, such as `var(--accent)`. */
  readonly color: string
  /** Comes from another source than the others. */
  readonly dashed?: boolean
  /** Stands on dimmed cells. */
  readonly filled?: boolean
  /** A line more for each value, when it is pointed at. */
  readonly notes?: readonly string[]
}

/** What a chart shows. */
export interface ChartPicture {
  readonly labels: readonly string[]
  readonly series: readonly ChartSeries[]
  /** Columns beside each other, in place of lines. */
  readonly bars: boolean
  readonly unit: string
  readonly mostTicks: number
  readonly mostLabels: number
  /** Only the lines, without scales. */
  readonly bare: boolean
}
