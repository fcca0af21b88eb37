import { defineControl } from '../../control'
import { zolvaboxmenu } from '.'

/** On portal pages it has a label, as an input has. */
export const portalBoxMenu = defineControl({ ...zolvaboxmenu, framed: 'group' })
