import { defineControl } from '../../control'
import Affix from './Affix.vue'

export const affix = defineControl({ type: 'affix', component: Affix })
