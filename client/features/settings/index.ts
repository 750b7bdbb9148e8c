export { default as SettingsSheetHost } from './SettingsSheetHost.vue'
