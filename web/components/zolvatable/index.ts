export { default as ZolvaTable } from './ZolvaTable.vue'
export { refuses } from './core/settings'
export { default as DateEditor } from './edit/DateEditor.vue'
export type { Grid, GridProps } from './grid'
