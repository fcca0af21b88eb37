/*
 * Builds the form on which one record of a model is entered, shown and, where the model says so,
 * approved or audited. The toolbar's buttons are made once and used twice: as controls in the
 * design and as the source of the table that closes them during editing. Below the toolbar come a
 * card for the head, one for each body and, with a flow, the card for decisions. Much of the
 * result is script text that runs later in the page, not here.
 */
import { selectionColumn } from '../../common/control-options'
import type { ControlDescriptor } from '../../common/design'
import type { DataModel, ModelBody } from '../company/model'
import type { FormFile } from './form-files'
import { columnsFor, headRows, withTotals } from './form-fields'
import { button, card, grid, keyed, numberColumn, toolbar } from './form-parts'

/** Enters and shows one record. */
export function recordForm(model: DataModel): FormFile {
  const { code, title, key, flow, bodies = [] } = model
  // Script for the page, used in two places: after a record has loaded, and when the state turns
  // to "add" while an old key is still set.
  const nameRecord = `this.nameRecord('', '${key}')`
  const buttons = recordButtons(model)
  return {
    title,
    ...(model.rights && { rights: model.rights }),
    css: [
      '.record-toolbar { padding: 12px 4px 1px; margin: 0 -4px -1px; }',
      '.form_mobile .record-toolbar { padding-inline: 0; margin-inline: 0; }',
      '.form-scroll:has(.record-toolbar) { scroll-padding-top: 64px; }',
    ],
    datasets: [{ kind: 'datamodel', code, model: code }],
    buttonRights: { button_import: 'designer' },
    btnstatus: statesOf(buttons),
    design: {
      form: {
        checklogin: 1,
        padding: '0 16px 12px',
        btempsave: 1,
        watchs: [{ field: 'vostate', code: `if (newvalue === 'add' && this.oldkeyid) ${nameRecord}` }],
        aftervoucherinit: "if (this.formpara.isnew) await this.addVoucher('button_add')",
        aftervoucherload: nameRecord,
        ...(flow && { afterapproved: 'this.tellLists()' }),
      },
      list: keyed([
        {
          type: 'affix',
          offsettop: 0,
          usercssname: 'record-toolbar',
          usercssname1: 'record-toolbar',
          cols: [toolbar(buttons)],
        },
        card('基本信息', headRows(model)),
        ...bodies.map((body) => card(body.title, [linesGrid(model, body)], 'padding:8px 12px 12px')),
        ...(flow ? [approval] : []),
      ]),
    },
  }
}

/** Brings the approver to the card where decisions are made. */
const toDecision = `const card = document.querySelector(\`#div_\${this.form.mainid} .decision\`)
card.scrollIntoView(this.ismobile ? { block: 'start' } : { block: 'center', behavior: 'smooth' })
card.querySelector('input')?.focus({ preventScroll: true })`

/**
 * The class "decision" is what toDecision searches for within the form; under another name the
 * button would find no card to scroll to.
 */
const approval = {
  type: 'flowaprrove',
  name: 'decision',
  title: '审批',
  usercssname: 'decision',
  usercssname1: 'decision',
  margin: '0 0 12px 0',
}

/**
 * Puts the buttons in the order of the toolbar, with those for flow and audit just where the model
 * has them. lostSteps in outdated-forms.ts recognises the steps by "commit" and "very" or by the
 * calls commitVoucher and verifyVoucher, so a change of these words has to be made there too.
 */
function recordButtons({ flow, audit, bodies }: DataModel): ControlDescriptor[] {
  // Lists are told after the call has finished, so that they don't read the record too early; if
  // it throws, they aren't told.
  const thenTell = (call: string) => `await this.form.${call}\nthis.form.tellLists()`
  const primary = { btntype: 'primary' }
  return [
    ...(flow
      ? [button('decide', '审批', toDecision, { ...primary, visibleformula: 'return this.form.isapproving' })]
      : []),
    button('add', '新增', 'await this.form.addVoucher()', {
      // One button leads on from a stored record.
      ...(flow ? {} : primary),
      btnfun: 'add',
      visibleformula: 'return !this.ismobile || !this.form.data.keyid',
      ...(bodies && { newrowcount: 3 }),
    }),
    button('edit', '修改', 'this.form.editVoucher()', { btnfun: 'edit' }),
    button('save', '保存', thenTell('saveVoucher()'), { ...primary, btnfun: 'save' }),
    button('giveup', '放弃', 'await this.form.giveUp()', { btnfun: 'giveup' }),
    ...(flow
      ? [
          button('commit', '提交', thenTell('commitVoucher(true)'), { ...primary, btnfun: 'commit' }),
          button('uncommit', '撤销', thenTell('commitVoucher(false)'), { btnfun: 'uncommit' }),
        ]
      : []),
    ...(audit
      ? [
          button('very', '审核', thenTell('verifyVoucher(true)'), { btnfun: 'very' }),
          button('unvery', '弃审', thenTell('verifyVoucher(false)'), { btnfun: 'unvery' }),
        ]
      : []),
    button('del', '删除', thenTell('deleteVoucher()'), { btnfun: 'del' }),
    button('import', '批量导入', 'this.form.batchImport()', { mobilehidden: 1 }),
  ]
}

/** While a record is entered, nothing but saving it and giving it up is open. */
function statesOf(buttons: readonly ControlDescriptor[]): Record<string, string>[] {
  // "0" leaves a button open and "1" closes it. Buttons with the function "custom" are kept out of
  // the table, so editing doesn't change them.
  const whileEditing = Object.fromEntries(
    buttons
      .filter(({ btnfun }) => btnfun !== 'custom')
      .map(({ name = '', btnfun }) => [name, btnfun === 'save' || btnfun === 'giveup' ? '0' : '1']),
  )
  // Adding and editing both lead into the same state, so both rows share one map.
  return [
    { target: 'button_add', targettext: '新增', targetfun: 'add', ...whileEditing },
    { target: 'button_edit', targettext: '修改', targetfun: 'edit', ...whileEditing },
  ]
}

function linesGrid(model: DataModel, { name, title, fields }: ModelBody): ControlDescriptor {
  // The body's name serves as datasource for the columns and for the grid alike; the two have to
  // agree for lines to show up in their grid.
  const columns = columnsFor({ title, datasource: name, fields, model: model.code })
  return {
    ...grid(title, name, [selectionColumn, numberColumn, ...withTotals(columns, fields)]),
    // It is as high as its lines, up to this.
    height: '600px',
    pagesize: 100,
    pagetype: 'inner',
    addrow: 1,
    copyrow: 1,
  }
}
