import { currentLocale } from './index.ts'

/** 4.5 as "4.50", or as "4,50", with as many places as asked for. */
export const decimal = (value: number, places: number) =>
  value.toLocaleString(currentLocale(), {
    minimumFractionDigits: places,
    maximumFractionDigits: places,
    useGrouping: false,
  })
