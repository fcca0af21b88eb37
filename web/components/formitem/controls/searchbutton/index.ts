import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const SearchButton = lazily(() => import('./SearchButton.vue'))

export const searchbutton = defineControl({ type: 'searchbutton', sized: true, component: SearchButton })
