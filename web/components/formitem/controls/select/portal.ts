/*
 * Takes over the drop-down of forms and adds the check for missing rows.
 */
import { defineControl } from '../../control'
import { missingRows } from '../row-source'
import { select } from '.'

export const portalSelect = defineControl({ ...select, lacks: missingRows })
