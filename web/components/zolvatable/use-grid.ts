import { inject, provide, type InjectionKey } from 'vue'
import type { Grid } from './grid'

const gridKey: InjectionKey<Grid> = Symbol('grid')

/** For the component that shows a grid: cells, editors and cards inside it find the grid by `useGrid`. */
export function provideGrid(grid: Grid): void {
  provide(gridKey, grid)
}

export function useGrid(): Grid {
  const grid = inject(gridKey)
  if (!grid) throw new Error('There is no grid around this component')
  return grid
}
