/*
 * Defines the card control of big screens, which a component of its own draws.
 */
import { defineControl } from '../../control'
import ScreenCard from './ScreenCard.vue'

export const screenCard = defineControl({ type: 'card', component: ScreenCard, showsRows: () => true })
