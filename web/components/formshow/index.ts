export { default as FormShow } from './FormShow.vue'
export { usualParts } from './usual-parts'
