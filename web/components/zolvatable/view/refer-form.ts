import { onBeforeUnmount, onMounted, toRaw, watch, type Ref } from 'vue'
import { isOn } from '@common/design'
import type { Host } from '@/components/host'
import type { Grid } from '../grid'

/**
 * A reference form is worked by keyboard alone: it begins in its search box, and the arrow leads from there down into
 * the list.
 */
export function referForm(grid: Grid, list: Ref<HTMLElement | null>, move: (rows: number) => void): void {
  const { parent } = grid
  if (!parent || !isOn(grid.config.isrefer)) return
  const leaving = new AbortController()

  function goDown(event: KeyboardEvent): void {
    const { target, key, defaultPrevented } = event
    if (key !== 'ArrowDown' || defaultPrevented || !(target instanceof HTMLInputElement)) return
    if (!list.value || list.value.contains(target)) return
    event.preventDefault()
    list.value.focus({ preventScroll: true })
    if (!grid.currow || !grid.pageRows.includes(toRaw(grid.currow))) move(1)
  }

  // The dialog takes the keyboard to itself when it opens, so the search box comes after it.
  const begin = () => setTimeout(() => enterSearch(parent))

  onMounted(() => {
    list.value?.closest('form')?.addEventListener('keydown', goDown, { signal: leaving.signal })
    begin()
  })
  onBeforeUnmount(() => leaving.abort())
  // The same form opens again for another field or row.
  watch(() => parent.formpara, begin)
}

function enterSearch({ headInputs }: Host): void {
  const search = headInputs.find(({ isfilter }) => isOn(isfilter))
  if (!search) return
  search.iscurrent = false
  search.iscurrent = true
}
