/*
 * Joins the four types of record marks to their view.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

/**
 * Made once and shared, so the view itself has to tell the four types apart.
 */
const component = lazily(() => import('./RecordMark.vue'))

export const mystore = defineControl({ type: 'mystore', component })
export const support = defineControl({ type: 'support', component })
export const tagdata = defineControl({ type: 'tagdata', component })
export const viewcount = defineControl({ type: 'viewcount', component })
