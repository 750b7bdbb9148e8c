export interface ChartSeries {
  readonly label: string
  /** One value for each label; null where there is none. */
  readonly values: readonly (number | null)[]
  /** A CSS colour, such as `var(--accent)`. */
  readonly color: string
  /** For a series from another source than the others. */
  readonly dashed?: boolean
  /** Fills the area below the line with darker blocks. */
  readonly filled?: boolean
  /** An extra line for each value, shown when the pointer is over it. */
  readonly notes?: readonly string[]
}

export interface ChartPicture {
  readonly labels: readonly string[]
  readonly series: readonly ChartSeries[]
  /** Draws columns instead of lines. */
  readonly bars: boolean
  readonly unit: string
  readonly mostTicks: number
  readonly mostLabels: number
  /** Draws only the lines, without axes. */
  readonly bare: boolean
}
