import { toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import type { EventColumn, GridMembers } from '../grid'

/** Events name a column by its field, which others may show too: here is the one that each is about. */
const meant = new WeakMap<EventColumn, GridColumn>()

/** What events say of a column. Only those that hold data have a property. */
export function eventColumn(column: GridColumn, property = dataField(column)): EventColumn {
  const event = { property, label: column.label, columnKey: column.key }
  meant.set(event, column)
  return event
}

/** The column that an event is about. What a script has written itself means the one that stands for the field. */
export function columnOf(
  { columnsByField }: Pick<GridMembers, 'columnsByField'>,
  event: EventColumn,
): GridColumn | undefined {
  return meant.get(toRaw(event)) ?? columnsByField[event.property ?? '']
}
