export { default as KestovaToastContent } from './KestovaToastContent.vue'
export { default as KestovaToastHost } from './KestovaToastHost.vue'
