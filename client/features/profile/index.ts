export { default as ProfileWidgetGrid } from './grid/ProfileWidgetGrid.vue'
