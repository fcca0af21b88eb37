import { reactive, shallowReactive } from 'vue'
import type { Row } from '@/components/host/host'
import type { Grid } from '../grid'

/** A place in the table where a template of the design is drawn for a row. */
export interface TemplateArea {
  text: string
  row: Row | undefined
  /** As it was drawn last: whoever reads it hears when the line needs other room. */
  height: number
}

/** Lets an element show a template; the table draws it there with everything that templates find around them. */
export function templateArea(grid: Grid, element: HTMLElement, text: string): (row: Row | undefined) => void {
  const area = shallowReactive<TemplateArea>({ text, row: undefined, height: 0 })
  grid.templateAreas.set(element, area)
  return (row) => {
    area.row = row && reactive(row)
    void area.height
  }
}
