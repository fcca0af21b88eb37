export { default as ZolvaFilter } from './ZolvaFilter.vue'
