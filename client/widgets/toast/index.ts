export { default as KestovaToastHost } from './KestovaToastHost.vue'
