import { computed, ref } from 'vue'
import { pagedList } from '@shell/kit/list'
import { encode } from '@shell/lib/encoding'
import { useEvent } from '@shell/lib/events'
import { postasync, succeeded } from '@shell/lib/server'
import { tellFailure } from '@shell/lib/toast'
import { noteCompany } from '@shell/lib/user-card'
import { favouriteIds } from './favourites'
import { bannerUrl, getMenuItem, loadMenu, type MenuEntry } from './menu'
import type { Slide } from './SwiperBanner.vue'

interface Company {
  ccorpcode: string
  ccorpname: string
  /** "1" where the user works at the moment. */
  bck: string | number
}

/** What the apps tab shows of the server and of the phone. */
export function useMenu() {
  const companies = ref<Company[]>([])
  const company = ref(0)
  const slides = ref<Slide[]>([])
  const interval = ref(3000)
  const ids = ref<string[]>([])
  /** People also check in where no answer comes. */
  const hasCheckIn = ref(true)

  const groups = pagedList<MenuEntry>(async () => {
    void loadAppImg()
    const menu = await loadMenu()
    hasCheckIn.value = menu.hasCheckIn
    await loadFavourites()
    return { rows: menu.groups.filter(({ children }) => children?.length), isLast: true }
  })

  useEvent('usermoved', () => void groups.reload())

  /** The newest first. Functions that have left the menu are kept until they return. */
  const favourites = computed(() => ids.value.flatMap((id) => getMenuItem(groups.rows, id) ?? []))
  const loadFavourites = async () => void (ids.value = await favouriteIds())

  async function loadAppImg(): Promise<void> {
    await getCorp()
    const reply = await postasync('appimg')
    // Without a connection no other picture would arrive either.
    if (reply.undecided) return
    const given = (succeeded(reply) && reply.result) || {}
    const paths = given.imglist?.length ? given.imglist : ['']
    slides.value = paths.map((path, name) => ({ name, imgUrl: bannerUrl(path) }))
    interval.value = Number(given.interval) || interval.value
  }

  async function getCorp(): Promise<void> {
    const reply = await postasync('sysrun_getmycorp')
    if (!succeeded(reply)) return
    companies.value = reply.result ?? []
    const current = companies.value.findIndex(({ bck }) => String(bck) === '1')
    if (current < 0) return
    company.value = current
    noteCompany(companies.value[current]?.ccorpname ?? '')
  }

  async function saveMyCorp(index: number): Promise<void> {
    const reply = await postasync('sysrun_savemycorp', {
      corpcode: encode(companies.value[index]?.ccorpcode),
    })
    if (!succeeded(reply)) tellFailure(reply)
    await getCorp()
  }

  return { companies, company, slides, interval, groups, hasCheckIn, favourites, loadFavourites, saveMyCorp }
}
