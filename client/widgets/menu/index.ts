export { default as MenuItem } from './MenuItem.vue'
export { default as MenuPanel } from './MenuPanel.vue'
export { useMenuSurface, type MenuSurface } from './use-menu-surface.ts'
export { useTypingList } from './use-typing-list.ts'
