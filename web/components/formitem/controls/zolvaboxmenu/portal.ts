import { defineControl } from '../../control'
import { zolvaboxmenu } from '.'

/** On portal pages it has a label, as an input has. */
export const portalBoxMenu = defineControl({ ...zolvaboxmenu, framed: 'group' })

/** The second form of the menu, in older designs. */
export const portalBoxMenu1 = defineControl({ ...portalBoxMenu, type: 'zolvaboxmenu1' })
