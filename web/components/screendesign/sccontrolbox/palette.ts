/*
 * Sets the groups of the widget palette for big screens in the order they are offered; three have
 * fixed entries and two get theirs from functions that load them.
 */
import { loadComponents, loadParts } from '@/components/designer/controlbox/loaded-lists'
import type { Palette } from '@/components/designer/controlbox/palette'
import { commonlist, commonlist1, layoutlist } from '../controls'

export const screenPalette: Palette = {
  groups: [
    { title: '布局容器', entries: layoutlist, isSearched: false, dragged: 'grid' },
    { title: '自定义组件', entries: loadComponents, isWide: true },
    { title: '数据组件', entries: commonlist, isPlain: true },
    { title: '标准组件', entries: commonlist1 },
    { title: '数据部件', entries: loadParts, isWide: true },
  ],
}
