import { watch } from 'vue'
import { isOn, type ControlDescriptor, type GridColumn } from '@common/design'
import { columnKind, dataField } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { sourceTypes } from '@common/fields/source-types'
import { textOf } from '@/lib/format/text'
import { callOperation } from '@/lib/request/operation'
import type { RequestTracker } from '@/lib/request/tracking'
import { lineInputsOf } from '../bodies'
import type { FormHost } from '../host'
import { runNow } from '../run'
import { tellLeft } from '../unanswered'

/** What a form has begun with. */
export interface Beginning {
  /** The record that it was opened for, or that its first script has brought; empty for a new one and for none. */
  key: string
  /** Its first script has begun to enter or change that. */
  isEntry: boolean
}

function beginningOf({ formpara, data, vostate, coming }: FormHost): Beginning {
  return {
    key: vostate === 'add' ? '' : textOf(formpara.key || coming?.key || data.keyid),
    isEntry: vostate !== 'browse',
  }
}

/** Whether the form shows what it has begun with, as a new one would. One that began with nothing is free to show anything. */
export function isAsOpened({ opened, coming, data, vostate }: FormHost): boolean {
  const { key = '', isEntry = false } = opened ?? {}
  if (isEntry) return vostate !== 'browse' && textOf(data.keyid) === key
  return !key || [data.keyid, coming?.key].map(textOf).includes(key)
}

/** Readies the form for work: opens the record that it was opened with and runs the form's own first script. */
export async function initVoucher(host: FormHost, scriptRequests: RequestTracker): Promise<void> {
  host.setButtonStatus('button_save')
  if (host.voucherinfo.voucherno) {
    tellLeft(host)
    if (host.bquarnel) void reportFields(host)
    const { node, type, key } = host.formpara
    if (node) host.record.nodeid = node
    if (type) host.record.approvetype = type
    if (key) {
      host.approvevoucherid = key
      void host.loadVoucherData(key)
    }
  } else {
    host.formlock = false
  }
  host.opened = beginningOf(host)
  followFirstScript(host)
  await host.whenReady()
  if (!host.afterFormInit || !host.scope.active) return
  await scriptRequests.during(() => host.afterFormInit?.())
  const begin = () => void (host.opened = beginningOf(host))
  void (host.coming?.shown ?? Promise.resolve()).then(begin, begin)
}

/** It may bring the record, or begin to enter one, in an answer or a timeout. Whatever else does so works on a record. */
function followFirstScript(host: FormHost): void {
  const note = () => {
    const run = runNow()
    if (run && !run.tie) host.opened = beginningOf(host)
  }
  host.scope.run(() => watch(() => [host.record, host.vostate, host.coming], note, { flush: 'sync' }))
}

/** Some customers' servers keep a list of every form's fields. */
async function reportFields(host: FormHost): Promise<void> {
  try {
    console.info(await callOperation('savetemp', { data: JSON.stringify(fieldList(host)) }))
  } catch (error) {
    console.error(error)
  }
}

const { text, number, date } = sourceTypes
const typeNames: Partial<Record<string, string>> = { number, date, datetime: date }

/** What is typed into a control or a cell; `none` stands for no decimals. */
function inputType(input: ControlDescriptor, none: string): { cdbtype: string; idigital: unknown } {
  const { holds = '', settings } = fieldOf(input)
  const idigital = holds === 'number' ? (settings.precision ?? none) : none
  return { cdbtype: typeNames[holds] ?? text, idigital }
}

function fieldList({ voucherinfo, headInputs, lineInputs, gridControls }: FormHost): object[] {
  const cvo = voucherinfo.voucherno
  const inputOf = (input: ControlDescriptor, body = '') => ({
    cvo,
    bhead: body ? '0' : '1',
    cfield: input.field,
    ...inputType(input, ''),
    cbodyname: body,
  })
  const lines = voucherinfo.bodys.flatMap((body) =>
    lineInputsOf({ lineInputs }, body).map((input) => inputOf(input, body)),
  )
  const body = gridControls
    .filter(({ datasource }) => voucherinfo.bodys.includes(datasource))
    .flatMap(({ datasource, cols }) =>
      cols.filter(dataField).map((column) => ({
        cvo,
        bhead: '0',
        cfield: column.field,
        ...columnType(column),
        cbodyname: datasource,
      })),
    )
  return [...headInputs.map((input) => inputOf(input)), ...body, ...lines]
}

function columnType(column: GridColumn): { cdbtype: string; idigital: unknown } {
  if (isOn(column.editable)) return inputType(column, '0')
  // Those servers know how a design says it.
  const { viewformatter } = column
  const viewtype = columnKind(column).shows ?? column.viewtype
  const decimals = String(viewformatter ?? '').split('.')[1] ?? ''
  return {
    cdbtype: viewtype === 'text' || viewtype === 'number' ? number : text,
    idigital: viewtype === 'number' ? String(decimals.length) : '0',
  }
}
