export { default as AutomaticImport } from './cloud/AutomaticImport.vue'
