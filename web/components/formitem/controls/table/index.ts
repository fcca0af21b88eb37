import { defineControl } from '../../control'
import { isOn } from '@common/design'
import { showsCards } from '@/components/zolvatable/core/heights'
import { lacksPivot, treeLacks } from '@/components/zolvatable/core/unset'
import Table from './Table.vue'

export const table = defineControl({
  type: 'table',
  // It scrolls, so that beside others it can be as high as what they leave; some rows are always to be seen.
  box: ({ autoflex, height, mobiletype }, isPhone) => ({
    height: autoflex || (height === '100%' && !isPhone) ? '100%' : 'auto',
    minHeight: showsCards(mobiletype, isPhone) ? 'min-content' : isOn(autoflex) ? '180px' : '0',
  }),
  unset: (config) => lacksPivot(config) ?? treeLacks(config)[0],
  component: Table,
})
