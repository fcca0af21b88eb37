export { default as ZolvaTable } from './ZolvaTable.vue'
export { refuses } from './core/settings'
export type { Grid, GridProps } from './grid'
