// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { toast } from '@/lib/messages'
import { fakeHost } from '@/components/host/testing'
import { createGrid } from '../create-grid'

vi.mock('@/lib/messages')

const button = (clickevent: string) => ({ type: 'button', clickevent })

// Each case adds `more` to the table's descriptor, puts `buttons` beside it in the host's list of
// controls, and says whether a warning is due. Scripts that load, export or show the list leave it
// due; one that writes to the row or stores the list does not.
test.each([
  ['nothing uses the list', {}, [], true],
  [
    'scripts search, export and show it',
    { custombtnclick: 'this.rowdblclick(row)', narrowing: '{"listcode":"visits"}' },
    [
      button("this.form.loadListData('visits', { start: 1 })\nthis.form.doExportList('visits')"),
      button("this.findControl('visits').cols.find(({ field }) => field === 'sum').visible = true"),
    ],
    true,
  ],
  ['a script hears of the change', { valuechanged: 'row.isStored = true' }, [], false],
  ['a button may store its rows', {}, [button('this.form.store(this.form.data.visits)')], false],
])(
  'whoever changes a cell of a list reads that it is not stored, where %s',
  async (_, more, buttons, isTold) => {
    // The toast mock is shared by all cases: without this, the warning of the first case would
    // still be counted in the second, which expects exactly one.
    vi.clearAllMocks()
    const column: GridColumn = { field: 'note', editable: 1, edittype: 'text' }
    const config: TableDescriptor = {
      type: 'table',
      name: 'visits',
      datasource: 'visits',
      cols: [column],
      ...more,
    }
    const host = fakeHost([], { controls: { form: {}, list: [config, ...buttons] } })
    const rows = [{ note: 'a' }]
    const scope = effectScope()
    const grid = scope.run(() => createGrid({ config, pagetype: 'inner', innerdata: rows }, host))
    await grid?.write(rows[0] ?? {}, column, 'b', 'typed')
    expect(rows).toMatchObject([{ note: 'b' }])
    // Number(true) is 1 and Number(false) is 0, so a warning that is due must come exactly once.
    expect(vi.mocked(toast.warning).mock.calls.length).toBe(Number(isTold))
    scope.stop()
  },
)
