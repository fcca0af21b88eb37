import { ref } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { pageSize } from '@common/page-size'
import type { Row } from '@/components/host'
import { dataSetRows } from '@/components/host/data-set-at'
import { keptPage } from '@/components/host/list-page'
import { isOn, methodOf, textOf, type FormItem } from '../../item/item'
import { onOtherRecord } from '../../item/other-record'
import { tellClickFault } from '../../item/scripts'

/** What scripts can ask of a card, beside the common members of items. */
export interface CardMembers {
  /** There is a card for each row of a data set. */
  readonly isBound: boolean
  /** Its body is closed at first. */
  readonly startsClosed: boolean
  /** What is drawn in place of its controls. */
  readonly contentTemplate: string
  /** Of the buttons in its head. */
  readonly buttonSize: string
  currentPage: number
  readonly pageCount: number
  readonly cardData: Row[]
  readonly cardPageData: Row[]
  /** The field of a list that tells its rows apart. */
  readonly rowIdentity: string | undefined
  readonly cardpagesize: number
  readonly pagesizes: number[]
  readonly totalCount: number
  toPage(page: number): void
  handleSizeChange(size: number): void
  setCollapse(): void
  cardbtnclick(card: ControlDescriptor, button: unknown, row?: Row): Promise<void>
}

export type CardItem = FormItem & CardMembers

const moreRows = [0, 100, 200, 300, 400]

export function cardMembers(item: FormItem): CardMembers {
  const { form } = item
  const ownPage = ref(1)
  onOtherRecord(item, () => (ownPage.value = 1))
  const source = () => textOf(item.config.datasource).toLowerCase()
  /** Lists come page by page from the server; other rows are all here. */
  const isPagedByHost = () => ['datalist', 'refer'].includes(form.bodyitems[source()]?.type ?? '')

  const askedPage = () => (isPagedByHost() ? (keptPage(form, item.config) ?? 1) : ownPage.value)

  return {
    get isBound() {
      return isOn(item.config.databind)
    },
    get startsClosed() {
      return isOn(item.config.collapsed)
    },
    get contentTemplate() {
      return textOf(item.config.contenttemplate)
    },
    buttonSize: 'mini',
    get cardData() {
      return dataSetRows(form, item.config.datasource)
    },
    get cardpagesize() {
      return pageSize(item.config)
    },
    get totalCount() {
      return isPagedByHost() ? Number(item.config.totalcount) || 0 : this.cardData.length
    },
    get pageCount() {
      return Math.ceil(this.totalCount / this.cardpagesize)
    },
    /** Rows may go while the last page is shown. */
    get currentPage() {
      return Math.min(askedPage(), Math.max(this.pageCount, 1))
    },
    set currentPage(page) {
      ownPage.value = page
    },
    get cardPageData() {
      if (isPagedByHost()) return this.cardData
      const start = this.cardpagesize * (this.currentPage - 1)
      return this.cardData.slice(start, start + this.cardpagesize)
    },
    get rowIdentity() {
      return form.bodyitems[source()]?.identity
    },
    get pagesizes() {
      const first = Number(item.config.originpagesize) || this.cardpagesize
      return moreRows.map((more) => first + more)
    },

    toPage(page) {
      if (isPagedByHost()) form.toPage(page, item.config.name ?? '')
      else ownPage.value = page
    },
    handleSizeChange(size) {
      item.config.originpagesize ??= this.cardpagesize
      item.config.pagesize = size
      this.toPage(1)
    },
    setCollapse() {
      item.config.collapse = !item.config.collapse
    },
    async cardbtnclick(card, button, row) {
      try {
        await methodOf(item, `btn_${card.key ?? ''}_click`)?.(button, row)
      } catch (error) {
        tellClickFault(error)
      }
    },
  }
}
