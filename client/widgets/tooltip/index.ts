export { vTooltip } from './v-tooltip.ts'
