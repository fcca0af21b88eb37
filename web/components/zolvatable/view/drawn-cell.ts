/*
 * Builds a directive that fills an element with a row's value by the makers that cells use. Each
 * draw picks a maker for the column, lets it build in the emptied element and runs the fill it
 * returns in an effect, which follows later changes. The runner is kept by element, so that a
 * redraw or an unmount can stop it.
 */
import { effect, stop, toRaw, type Directive, type ReactiveEffectRunner } from 'vue'
import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import type { Row } from '@/components/host/host'
import type { Grid } from '../grid'
import type { MakeCell } from './body'
import { rowMaker, valueCell } from './cells'
import { customCell, type PartsVariant } from './custom-cell'

interface DrawnCell {
  row: Row
  column: GridColumn
  /** The value alone, whatever the column does with it in the table. */
  isText?: boolean
}

/** Draws a row's value into any element as the table does, and again whenever it changes. */
export function drawnCell(grid: Grid, variant?: PartsVariant): Directive<HTMLElement, DrawnCell> {
  const runners = new WeakMap<HTMLElement, ReactiveEffectRunner>()

  function end(element: HTMLElement): void {
    const runner = runners.get(element)
    if (runner) stop(runner)
  }

  function makerOf({ column, isText }: DrawnCell): MakeCell {
    if (isText) return valueCell(grid, column)
    return columnKind(column).holds === 'parts' ? customCell(grid, column, variant) : rowMaker(grid, column)
  }

  function draw(element: HTMLElement, drawn: DrawnCell): void {
    const { row } = drawn
    end(element)
    element.replaceChildren()
    const fill = makerOf(drawn)(element)
    runners.set(
      element,
      effect(() => fill(row, grid.groupedRows.indexOf(toRaw(row)))),
    )
  }

  return {
    mounted: (element, { value }) => draw(element, value),
    updated(element, { value, oldValue }) {
      // A new binding object with the same row and column keeps its nodes; changes within the row
      // are left to the effect.
      if (value.row !== oldValue?.row || value.column !== oldValue.column) draw(element, value)
    },
    beforeUnmount: end,
  }
}
