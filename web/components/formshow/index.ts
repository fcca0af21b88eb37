export { default as FormShow } from './FormShow.vue'
export { preloadedParts } from './preloaded-parts'
