import { defineControl } from '../../control'
import { Urgency } from '../../../zolvaurgent'

export const flowurgent = defineControl({ type: 'flowurgent', component: Urgency })
