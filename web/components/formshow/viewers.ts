import { h, type Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'

const NotBuilt = lazyView(() => import('@/components/shared/notbuilt/NotBuilt.vue'))

const missing = (name: string): Component => ({ inheritAttrs: false, render: () => h(NotBuilt, { name }) })

/**
 * The approval flow of `formpara.voucherno`: with `flowview` 1 as the record `keyid` goes through it, with `preview` 1
 * as it is defined.
 */
export const FlowViewer = missing('workflow')

/** The business flow `flowcode` with the documents of a record (`formid`, `voucherno`, `keyid`) at each of its steps. */
export const FlowMapViewer = missing('buflowshow')

/** Writes the formula into the `value` of its `config`. */
export const FormulaEditor = lazyView(() => import('@/components/shared/formula/FormulaSet.vue'))
