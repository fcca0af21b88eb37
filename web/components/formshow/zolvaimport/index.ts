export { default as ZolvaImport } from './ZolvaImport.vue'
