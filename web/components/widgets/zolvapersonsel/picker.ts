import { reactive, toRaw } from 'vue'
import { latest } from '@common/latest'
import type { Department } from '@common/wire/approval'
import { callOperation } from '@/lib/request/operation'
import { orAlert } from '@/components/host/busy-or-alert'

export interface Person {
  /** The name to sign in with. */
  copercode: string
  copername: string
  /** Several people may have one name. Some servers don't tell it. */
  cdepname?: string
}

/** People chosen from all pages, departments and searches. Whoever opens the picker makes it and keeps it. */
export interface PersonPicker {
  treedata: Department[]
  /** The department clicked last. */
  treevalue: string
  condition: string
  curpage: number
  readonly pagesize: number
  tableData: Person[]
  totalcount: number
  /** In the order in which they were chosen. */
  multipleSelection: Person[]
  /** Codes of the ticked rows. A tick adds a person; taking it away removes nobody. */
  ticked: string[]
  loading: boolean
  /** The persons that were asked for last did not come. */
  hasFailed: boolean

  start(): Promise<void>
  loadPersonData(page: number): Promise<void>
  handleNodeClick(department: Department): Promise<void>
  doFilter(): Promise<void>
  toPage(page: number): Promise<void>
  handleSelectionChange(rows: Person[]): void
  removePer(person: Person): void
  doResel(): void
  /** For a dialog that opens again: of what was given up there, nothing is left. */
  beginAnew(): void
  getSelPerson(): Person[]
  /** Ticks those of the persons who are on the page shown. */
  setSelPerson(persons: readonly Person[]): void
}

export function createPersonPicker(): PersonPicker {
  const newest = latest()
  const isAmong = (persons: readonly Person[], { copercode }: Person) =>
    persons.some((person) => person.copercode === copercode)

  const picker: PersonPicker = reactive<PersonPicker>({
    treedata: [],
    treevalue: '',
    condition: '',
    curpage: 1,
    pagesize: 10,
    tableData: [],
    totalcount: 0,
    multipleSelection: [],
    ticked: [],
    loading: false,
    hasFailed: false,

    async start() {
      const persons = picker.loadPersonData(picker.curpage)
      const reply = await orAlert(callOperation('sysrun_getdeptreejson'))
      if (reply) picker.treedata = reply.result ?? []
      await persons
    },

    async loadPersonData(page) {
      const { treevalue: dep, condition: cond, pagesize: psize } = picker
      picker.loading = true
      const answer = newest(
        callOperation('sysrun_getpersonjson', {
          dep,
          cond,
          page,
          psize,
        }),
      )
      const run = newest.current()
      const reply = await orAlert(answer)
      if (!run.isLatest()) return
      picker.loading = false
      // Those of another department would pass for what was asked for.
      picker.hasFailed = !reply
      picker.tableData = reply?.result?.data ?? []
      picker.totalcount = Number(reply?.result?.count ?? 0)
      picker.ticked = []
    },

    handleNodeClick({ value }) {
      picker.treevalue = value
      return picker.toPage(1)
    },
    doFilter: () => picker.toPage(1),
    toPage(page) {
      picker.curpage = page
      return picker.loadPersonData(page)
    },

    handleSelectionChange(rows) {
      picker.ticked = rows.map(({ copercode }) => copercode)
      for (const row of rows) {
        if (isAmong(picker.multipleSelection, row)) continue
        const { copercode, copername } = row
        picker.multipleSelection.push({ copercode, copername })
      }
    },

    removePer({ copercode }) {
      picker.multipleSelection = picker.multipleSelection.filter((person) => person.copercode !== copercode)
      picker.setSelPerson(picker.multipleSelection)
    },
    doResel() {
      picker.multipleSelection = []
      picker.ticked = []
    },
    beginAnew() {
      picker.doResel()
      if (!picker.treevalue && !picker.condition) return
      picker.treevalue = picker.condition = ''
      void picker.toPage(1)
    },

    getSelPerson: () => toRaw(picker.multipleSelection).map((person) => ({ ...person })),
    setSelPerson(persons) {
      picker.handleSelectionChange(picker.tableData.filter((row) => isAmong(persons, row)))
    },
  })
  return picker
}
