export type { TooltipOptions } from './tooltip-bubble.ts'
export { vTooltip } from './v-tooltip.ts'
