import { isOn, type ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { newKey } from '@/lib/format/keys'
import { methodOf, type FormItem } from '../../item/item'
import { shownTabs } from './look'

export interface TabMembers {
  /** The user has chosen a tab. */
  tabClick(tab: ControlDescriptor): void
  /** The space around the controls of a tab. */
  readonly panePadding: string
}

export type TabItem = FormItem & TabMembers

export function tabMembers(
  item: FormItem,
  /** A tab is built anew at its first showing, so that its controls measure their real size. */
  isRebuilt = () => isOn(item.config.tabclickautosize),
): TabMembers {
  return {
    get panePadding() {
      const { padding, padding1 } = item.config
      return withUnit(item.ismobile ? padding1 || '0 10px' : padding)
    },
    tabClick(tab) {
      // A text, as the names of tabs are.
      tab.index = String(shownTabs(item.config).indexOf(tab))
      if (isRebuilt() && tab !== shownTabs(item.config)[0] && !tab.flag) tab.flag = newKey()
      void methodOf(item, `tab_${item.config.key ?? ''}_click`)?.(tab)
    },
  }
}
