import { ref, watch, type Ref } from 'vue'
import { onBeforeRouteUpdate, useRoute, useRouter, type LocationQueryRaw } from 'vue-router'
import { openedWith } from '@/components/host/router-control'

/**
 * For the setup of a page with an address of its own: another address opens another one in its place, unless its user
 * stays with what would be lost.
 */
export function useOwnAddress(mayLeave: () => boolean | Promise<boolean>): {
  /** How many were opened in this place. */
  openings: Ref<number>
  /** What is open gets another address, and stays open. */
  stayAt(changed: LocationQueryRaw): void
} {
  const route = useRoute()
  const router = useRouter()
  const { path } = route
  let address = openedWith(route.query)
  /** What history entries below an open dialog still say, though the page has got another address. */
  let former = ''
  let renewed: LocationQueryRaw = {}
  const openings = ref(0)

  function stayAt(changed: LocationQueryRaw): void {
    const query = { ...route.query, ...changed }
    renewed = changed
    former = openedWith(route.query)
    address = openedWith(router.resolve({ query }).query)
    void router.replace({ query }).then((failure) => {
      if (!failure && !query.activeDate) former = ''
    })
  }

  watch(
    () => openedWith(route.query),
    (current) => {
      // The page of another path comes in this one's place.
      if (route.path !== path || current === address) return
      if (current === former) return stayAt(renewed)
      address = current
      openings.value++
    },
  )
  onBeforeRouteUpdate((to) => (to.path === path && openedWith(to.query) === address) || mayLeave())
  return { openings, stayAt }
}
