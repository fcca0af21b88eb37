/*
 * Keeps whether the side column is spread and whether the phone's drawer is open. Each container
 * has its own two refs, reached through accessors so that reads and writes stay reactive.
 */
import { ref, watch } from 'vue'
import { screenWidth } from '@/lib/environment'
import { isOn, type FormItem } from '../../item/item'
import { areasOf } from './areas'

export interface ContainerMembers {
  /** The side column shows its controls. */
  asideshow: boolean
  /** So does the drawer that a phone has in its place. */
  drawVisible: boolean
  setAsideVisible(): void
  closeDrawer(): void
}

export type ContainerItem = FormItem & ContainerMembers

export function containerMembers(item: FormItem): ContainerMembers {
  const isSpread = ref(false)
  // Runs at once and again when `defhidden` changes, which overrides what the user toggled.
  // Screens up to 767 wide start folded.
  watch(
    () => isOn(areasOf(item.config).aside.defhidden),
    (isHidden) => (isSpread.value = screenWidth() > 767 && !isHidden),
    { immediate: true },
  )
  const isDrawerOpen = ref(false)
  return {
    get asideshow() {
      return isSpread.value
    },
    set asideshow(isShown) {
      isSpread.value = isShown
    },
    get drawVisible() {
      return isDrawerOpen.value
    },
    set drawVisible(isOpen) {
      isDrawerOpen.value = isOpen
    },
    setAsideVisible() {
      // A phone only ever opens the drawer here; closing it takes `closeDrawer` or a write to
      // `drawVisible`.
      if (item.ismobile) isDrawerOpen.value = true
      else isSpread.value = !isSpread.value
    },
    closeDrawer() {
      isDrawerOpen.value = false
    },
  }
}
