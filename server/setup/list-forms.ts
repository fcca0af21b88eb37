import { selectionColumn } from '../../common/control-options'
import type { ControlDescriptor, GridColumn } from '../../common/design'
import { showsNumbers } from '../../common/fields/value-kinds'
import type { ModelField } from '../company/model'
import { rightsOf, type Source } from '../company/source'
import type { FormFile } from './form-files'
import { columnsFor } from './form-fields'
import { button, grid, keyed, numberColumn, toolbar } from './form-parts'

/** The rows of a list. One over a data model opens its records in their form. The fields `drawn` say nothing as text. */
export function listForm(
  list: Source,
  recordForm = list.model?.code,
  drawn: ReadonlySet<string> = new Set(),
): FormFile {
  const { name, title, model } = list
  const openRecord = (para: string, more = '') =>
    dialogScript(recordForm ?? '', model?.title ?? '', para, more)
  const columns = columnsOf(list, drawn).flatMap((column) =>
    // A link is filtered and sorted by the hidden column of its field.
    model && column.btitle
      ? [
          { ...column, coltype: 'link' },
          { ...column, ...hidden },
        ]
      : [column],
  )
  return {
    title,
    rights: pageRights(list),
    datasets: [{ kind: 'datalist', code: 'list', list: name }],
    design: {
      form: {
        checklogin: 1,
        padding: '8px 16px 12px',
        ...(model && { aftervoucherinit: `this.followRecords(${quoted(name)}, '${model.code}')` }),
      },
      list: keyed([
        page({
          header: [
            toolbar([
              ...(model ? [button('new', '新增', openRecord('{ isnew: 1 }'), { btntype: 'primary' })] : []),
              button('export', '导出', `this.form.doExportList(${quoted(name)})`),
              button('columns', '设置列', `this.form.tbrefs[${quoted(name)}].setFieldVisible()`, {
                mobilehidden: 1,
              }),
            ]),
            { type: 'quickfilter', name: 'filter', gridconfig: name },
          ],
          main: {
            ...rowsGrid(title, name, [numberColumn, ...columns]),
            summarytype: 'server',
            ...(model && {
              rowclick: 'if (zolvatable.ismobile) zolvatable.rowdblclick(row)',
              rowdblclick: openRecord('{ key: row.keyid }', ` + ' ' + row.${model.key}`),
              custombtnclick: 'this.rowdblclick(row)',
            }),
          },
        }),
      ]),
    },
  }
}

/** The window in which people pick a row of a reference. */
export function referenceForm(refer: Source, drawn: ReadonlySet<string> = new Set()): FormFile {
  const { name, title } = refer
  const columns = columnsOf(refer, drawn).map((column, place) => ({
    ...column,
    visible: column.visible && place < mostColumns,
  }))
  const load = (text: string) => `this.loadListData(${quoted(name)}, { cvalue: ${text}, start: 1 })`
  return {
    title,
    rights: pageRights(refer),
    datasets: [{ kind: 'refer', code: name, refer: name }],
    design: {
      form: {
        checklogin: 1,
        padding: '12px 16px',
        aftervoucherinit: `if (!this.refinputval) return\nthis.filterdata.${searchField} = this.refinputval\n${load('this.refinputval')}`,
        headChange: `if (field === '${searchField}') ${load('value')}`,
      },
      list: keyed([
        withFoot(
          page({
            header: [
              {
                type: 'layout',
                gutter: 12,
                margin_mobile: '0 0 8px',
                padding_mobile: '12px',
                radius: '10px',
                cols: [{ span: 16, span1: 14, span2: 24, items: [searchInput] }],
              },
            ],
            main: {
              ...rowsGrid(title, name, [selectionColumn, ...columns]),
              isrefer: 1,
              rowclick: pickRow,
              rowdblclick: 'await this.form.referConfirm(row)',
            },
          }),
          [
            button('close', '取消', 'this.form.close()'),
            button('confirm', '确定', 'await this.form.referConfirm()', { btntype: 'primary' }),
          ],
        ),
      ]),
    },
  }
}

/** Of a reference: its window is narrow, and designers can show the others. */
const mostColumns = 6

/** No field of a reference is called like that. */
const searchField = 'zolva_search'

const searchInput = {
  type: 'text',
  name: 'search',
  field: searchField,
  title: '',
  isfilter: 1,
  options: { placeholder: '输入关键字后按回车查找' },
}

const pickRow = `if (zolvatable.ismobile && zolvatable.mobileSelection.length) {
  row.bzolva_check = !row.bzolva_check
  await zolvatable.mobileSelect(row)
} else if (zolvatable.ismobile) await this.form.referConfirm(row)
else if (column.property) zolvatable.toggleRowSelection(row)`

/** One is enough for a page: its rows are asked for all of them. */
const pageRights = (source: Source) => rightsOf(source).find((rights) => rights !== 'user') ?? 'user'

/** Running numbers tell people nothing. */
const shownFields = ({ fields, identity }: Source) =>
  [...fields.values()].filter(
    ({ name, type }) => name !== 'keyid' && !(name === identity && type === 'integer'),
  )

/** Those of the fields `drawn` are hidden: designers can show them as what they are. */
function columnsOf(source: Source, drawn: ReadonlySet<string>): GridColumn[] {
  const { title, name, key } = source
  const columnsFrom = (fields: ModelField[]) => columnsFor({ title, datasource: name, fields, key })
  const fields = shownFields(source)
  return [
    ...withTitle(columnsFrom(fields.filter((field) => !drawn.has(field.name))), source),
    ...columnsFrom(fields.filter((field) => drawn.has(field.name))).map((column) => ({
      ...column,
      ...hidden,
    })),
  ]
}

const hidden = { visible: false, btitle: 0, bmobileshow: 0 }

/** The field that holds the name of what a row is about: one called so, or else the first that approvers read. */
function nameField({ fields, model }: Source): string | undefined {
  const names = [...fields.values()]
    .filter(({ name, type, choices, refer }) => type === 'text' && !choices && !refer && name !== model?.key)
    .map(({ name }) => name)
  return (
    names.find((name) => /^c?(name|title)$/.test(name)) ?? names.find((name) => name === model?.summary?.[0])
  )
}

/**
 * The columns with the one by which people know a row: numbered records by their number, others by their name if they
 * have one. It heads the row's card on phones, which shows the first columns, all numbers and the approval.
 */
function withTitle(columns: GridColumn[], source: Source): GridColumn[] {
  const { key, model } = source
  const find = (name: string | undefined) => columns.find(({ field }) => field === name)
  const name = model?.numbering ? undefined : find(nameField(source))
  const title = name ?? find(key) ?? columns[0]
  return columns.map((column, place) => ({
    ...column,
    sortable: true,
    ...((place < 6 || showsNumbers(column) || column === title || column.field === 'cstate') && {
      bmobileshow: 1,
    }),
    ...(column === title && { btitle: 1 }),
    ...(column === name && { width: '200%', showoverflow: false }),
  }))
}

/** Opens a record in a tab of its own; in `para` and `more` stands script. */
function dialogScript(form: string, title: string, para: string, more: string): string {
  return `this.form.showDialog({ id: '${form}', name: '${form}', title: ${quoted(title)}${more}, newwin: 1, appwindow: 1, reload: true, width: '100%', height: '100%', formpara: ${para} })`
}

const quoted = (text: string) => JSON.stringify(text)

const rowsGrid = (title: string, name: string, cols: GridColumn[]): ControlDescriptor => ({
  ...grid(title, name, cols),
  height: '100%',
  autoflex: 1,
  pagesize: 50,
  pagetype: 'remote',
  sorttype: 'remote',
})

/** A page in a dialog, with its buttons where all dialogs have them. */
const withFoot = (content: ControlDescriptor, buttons: ControlDescriptor[]): ControlDescriptor => ({
  type: 'container',
  layout: 'du',
  visible: true,
  height: '100%',
  header: { auto: 1, topcss: 'display:flex;justify-content:flex-end;padding:12px 0 0' },
  headeritems: [toolbar(buttons)],
  main: { key: 'content' },
  maincss: 'padding:0',
  mainitems: [content],
})

/** A header of its own height over what fills the rest of the page. */
const page = ({
  header,
  main,
}: {
  header: ControlDescriptor[]
  main: ControlDescriptor
}): ControlDescriptor => ({
  type: 'container',
  layout: 'ud',
  visible: true,
  height: '100%',
  header: { visible: true, auto: 1, topcss: 'padding:4px 0 0' },
  headeritems: header,
  main: { key: 'main' },
  maincss: 'padding:0',
  mainitems: [main],
})
