import { effect, stop, toRaw, type Directive, type ReactiveEffectRunner } from 'vue'
import type { GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import type { Grid } from '../grid'
import { plainMaker } from './cells'
import { customCell, type PartsVariant } from './custom-cell'

interface DrawnCell {
  row: Row
  column: GridColumn
}

/** Draws a row's value into any element as the table does, and again whenever it changes. */
export function drawnCell(grid: Grid, variant?: PartsVariant): Directive<HTMLElement, DrawnCell> {
  const runners = new WeakMap<HTMLElement, ReactiveEffectRunner>()

  function end(element: HTMLElement): void {
    const runner = runners.get(element)
    if (runner) stop(runner)
  }

  function draw(element: HTMLElement, { row, column }: DrawnCell): void {
    end(element)
    element.replaceChildren()
    const make = column.coltype === 'custom' ? customCell(grid, column, variant) : plainMaker(grid, column)
    const fill = make(element)
    runners.set(
      element,
      effect(() => fill(row, grid.groupedRows.indexOf(toRaw(row)))),
    )
  }

  return {
    mounted: (element, { value }) => draw(element, value),
    updated(element, { value, oldValue }) {
      if (value.row !== oldValue?.row || value.column !== oldValue.column) draw(element, value)
    },
    beforeUnmount: end,
  }
}
