export { default as ZolvaTable } from './ZolvaTable.vue'
export type { Grid, GridProps } from './grid'
export { useGrid } from './use-grid'
