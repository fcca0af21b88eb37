import { walkControls } from '@common/design'
import { asText } from '@common/heard'
import { latest } from '@common/latest'
import { say } from '@common/sentence'
import { alertBox, type Tone } from '@/lib/messages'
import {
  askDropped,
  checkLater,
  clearFilled,
  findSeveral,
  followReference,
  forgetLost,
  heldRows,
  isReferOption,
  keepDropped,
  keyColumn,
  letFollow,
  beginOffer,
  openRefer,
  referCondition,
  referPairs,
  referSearch,
  settingGap,
  takeLeft,
  type Checked,
  type EnteredReference,
  type Keep,
  type LookUp,
  type ReferCaller,
  type ReferCondition,
  type ReferOption,
  type ReferPair,
  type ReferSettings,
  type Row,
} from '@/components/host'
import type { OpenRecord } from '@/components/host/record/open-record'
import { headKeep, keepIn } from '@/components/host/record/field-values'
import { enterCode, type RecordEntry } from '@/components/host/record/written'
import type { ValueForm } from '@/lib/read-value'
import { tellFailure } from '@/lib/tell-failure'
import { tellLimited, tellMistyped } from '@/lib/typing'
import { markRow, refuse } from '../../item/change'
import { isBlank, isOn, methodOf, optionsOf, textOf, type FormItem } from '../../item/item'
import { rowSource } from '../../item/model'
import { enteredInto, isLocked } from '../input'
import { openDetail } from './detail'

/** What only reference fields have. */
export interface ReferMembers extends ReferCaller {
  /** The value that the form has heard of last. */
  orirefvalue: unknown
  /** What the drop-down offers. */
  readonly options: ReferOption[]
  readonly loading1: boolean
  readonly keep: Keep
  /** Names its list among the dialogs of its host. */
  readonly referid: string
  /** Its record takes fields that it does not have yet. */
  readonly addsFields: boolean
  /** The names of its fields count with their blanks, and nothing follows when one of them is missing. */
  readonly isExact: boolean
  /** Further records whose fields of the same names are emptied with its own. */
  readonly emptiedToo: readonly Row[]
  /** Its list opens in a dialog, whatever its settings say. */
  readonly opensDialogs: boolean
  /** Its list opens for a typed value that it doesn't know. It always does where only the user can tell the row. */
  readonly opensForUnknown: boolean
  /** Looks up what the user has entered; false when nothing may follow. */
  lookUp(value: unknown): Promise<boolean>
  /** The keyboard has left its box: a text whose answer was dropped for further typing is looked up again. */
  boxLeft(): void
  /** Opens the list of reference rows, searched by what was typed. */
  inputbtnClick(config: FormItem['config'], inputval?: string, checkfield?: string): Promise<void>
  remoteMethod(query: string): Promise<void>
  /** For a list that opens: what was typed before and is still being looked up comes first. */
  offerAll(): Promise<void>
  /** Takes what was typed into the drop-down by a user who has gone on before the rows for it came. */
  takeTyped(text: string, isFirstMeant: boolean, repeated?: RecordEntry): Promise<void>
  afterRefer(): Promise<void>
}

export type ReferItem = FormItem & ReferMembers

export const settingsOf = (item: Pick<FormItem, 'config'>): ReferSettings => optionsOf(item.config)

/** Its button would open no list. */
export function missingList(config: FormItem['config']): string | undefined {
  const { autorefer, refertype, referformid }: ReferSettings = optionsOf(config)
  return isOn(autorefer) && !refertype && !referformid ? '参照框未选择参照窗体，不能选取' : undefined
}

/** Typed values can only be checked when the design says how. */
export function missingSetting(config: FormItem['config']): { text: string; tone: Tone } | undefined {
  const settings: ReferSettings = optionsOf(config)
  const gap = isOn(settings.autocheck) ? settingGap(settings) : undefined
  return gap && { text: asText(say`字段[${textOf(config.name)}]未设置${gap.name}`), tone: gap.tone }
}

interface Asked extends Pick<EnteredReference, 'since' | 'again'> {
  /** What stood there before, of a reference of several. */
  held: readonly Row[]
}

/** Fills the other fields from what was picked or typed over what stood there. */
async function fill(item: ReferItem, value: unknown, asked: Asked): Promise<Checked['outcome']> {
  const { config, keep } = item
  const { field = '' } = config
  const { held } = asked
  const settings = settingsOf(item)
  const pairs = pairsOf(item)
  const [isSeveral, isChecked] = [isOn(settings.multisel), isOn(settings.autocheck)]
  const own = keyColumn(pairs, field)
  // The choices of filters come as texts too.
  const isText = isOn(settings.droprefer) && item.filtering && !isReferOption(value) && !isBlank(value)
  const isDropDown = isOn(settings.droprefer) && !isText
  let isWhole = true
  let unknown: string[] = []
  async function findNamed(question: LookUp): Promise<Row> {
    const found = await findSeveral(question, { column: own ?? '', pairs, held, isFree: !isChecked })
    unknown = found.unknown
    return found.row
  }
  const { outcome, written } = await followReference(item.form.pending, {
    ...enteredInto(item, value),
    ...asked,
    settings,
    pairs,
    column: isText || (isSeveral && !own) ? undefined : settings.keyfield || own || '',
    isDropDown,
    ask: () => conditionOf(item),
    find: isSeveral ? findNamed : undefined,
    writable(found) {
      const open = isSeveral ? found : writable(item, found)
      isWhole = open.length === found.length
      return open
    },
    // Lists are as long as they are.
    keep: isSeveral && !isDropDown ? undefined : keep,
  })
  // The record's fields are checked again, and a card's row is marked for the next save.
  if (written.length && item.parentrow) markRow(item)
  else if (written.length && !item.filtering) item.form.validateField?.(written)
  if (outcome === 'found' && unknown.length) {
    // Names that were checked are not in the field any more.
    if (isChecked) refuse(item, unknown.join(), 'choice')
    else tellMistyped(unknown.join(), 'choice')
  }
  if ((outcome === 'unknown' || outcome === 'several') && isChecked)
    for (const record of item.emptiedToo) clearFilled(record, pairs)
  return item.isExact && !isWhole ? 'refused' : outcome
}

/** A value comes from a row of a reference list, which fills other fields too. */
export function referMembers(
  item: FormItem,
): ReferMembers &
  Pick<FormItem, 'valueForm' | 'write' | 'valueChanged' | 'labelClick'> &
  ThisType<ReferItem> {
  const search = referSearch(
    () => settingsOf(item),
    item.config.field ?? '',
    () => conditionOf(item),
  )
  /** Of a reference of several: the rows that stood there before the user began to type, and the record. */
  let held: { rows: Row[]; record: OpenRecord } | undefined
  /** The entry of a text that was left while its rows were still on their way. */
  let since: RecordEntry | undefined
  const lookUps = latest()
  return {
    orirefvalue: undefined,
    get options() {
      return search.options
    },
    get loading1() {
      return search.isSearching
    },

    get addsFields() {
      return Boolean(item.parentrow)
    },
    keep: (name, value) => keepOf(item)(name, value),
    /** For what is typed. The names of several rows belong together, and stand for codes beside them. */
    get valueForm(): ValueForm | undefined {
      const length = Number(this.config.textlength)
      return length && !isOn(settingsOf(this).multisel) ? { kind: 'text', length } : undefined
    },
    get referid() {
      return `form_${settingsOf(item).refertype ?? ''}`
    },
    isExact: false,
    emptiedToo: [],
    opensDialogs: false,
    opensForUnknown: true,

    write(value) {
      const { record } = this.form
      // While a look-up is under way, the other fields belong to the names before.
      if (isOn(settingsOf(this).multisel) && (!held || held.record !== record))
        held = { rows: heldRows(this.target, pairsOf(this), this.config.field ?? ''), record }
      const code = isReferOption(value) ? value.value : value
      enterCode(this.target, this.config.field ?? '', code)
      this.value = code
      markRow(this)
    },

    async lookUp(value) {
      const again = (entry?: RecordEntry) => {
        since = entry
        return this.valueChanged(value)
      }
      const asked: Asked = { held: held?.rows ?? [], since, again }
      since = undefined
      const { form, target, config } = this
      const entered = enteredInto(this, value)
      const run = lookUps.start()
      const offer = beginOffer(form.pending, textOf(value), () =>
        this.inputbtnClick(config, textOf(value), settingsOf(this).keyfield),
      )
      const outcome = await form.pending.during(() => fill(this, value, asked), target)
      if (outcome === 'stale' && !run.isStale()) keepDropped(form.pending, { ...entered, again })
      if (outcome === 'stale' || outcome === 'held' || outcome === 'refused') return false
      if (outcome === 'several' || (outcome === 'unknown' && this.opensForUnknown && !isBlank(value))) {
        void offer()
      }
      return true
    },

    boxLeft() {
      const { form, target, config } = this
      askDropped(form.pending, { target, field: config.field ?? '' }).catch(tellFailure)
    },

    async valueChanged(value) {
      if (!(await this.lookUp(value))) return
      // What the user did here is news, whatever the form heard of last: that may have been of another record.
      this.orirefvalue = undefined
      await this.afterRefer()
    },

    async inputbtnClick(config, inputval, checkfield) {
      if (isLocked(this) || this.disabled) return
      const settings = settingsOf(this)
      if (!isOn(settings.autorefer)) {
        await methodOf(this, `refbtn_${config.key ?? ''}_click`)?.(config)
        return
      }
      const condition = await conditionOf(this)
      if (condition.refused) return
      const { form, parentrow, formdata, target } = this
      const { field = '', title = '' } = config
      const { refertype = '', multisel, referfield, retfield } = settings
      if (!inputval) this.orirefvalue = target[field]
      const column = keyColumn(referPairs(referfield, retfield), field) ?? ''
      const place = parentrow
        ? {
            bhead: false,
            griddata: formdata ?? {},
            rowindex: -1,
            reftype: refertype,
            fieldname: field,
            fromtmp: '0',
          }
        : { bhead: true, refconfig: config, currentfield: field }
      openRefer(form, this.opensDialogs ? { ...settings, opentype: 'dialog' } : settings, {
        id: this.referid,
        title,
        condition,
        kept: [form.beforereferdata, `${refertype}_header`, `${refertype}_header1`],
        typed: inputval,
        request: {
          ...place,
          refervue: this,
          referctl: this,
          multisel: isOn(multisel) ? '1' : '0',
          ...(checkfield && { filterfield: column }),
        },
      })
    },

    remoteMethod: (query) => search.search(query),
    offerAll: () => search.offerAll(),

    takeTyped(text, isFirstMeant, repeated) {
      const { form, target, config, filtering } = this
      const entered = enteredInto(this, text)
      const change = (value: unknown, entry: RecordEntry) => {
        since = entry
        this.change(value)
      }
      const offer = beginOffer(form.pending, text, () =>
        this.inputbtnClick(config, text, settingsOf(this).keyfield),
      )
      return takeLeft<ReferOption>({
        ...entered,
        since: repeated,
        answer: () => search.answer,
        meant: () => search.meant(text, isFirstMeant),
        isFree: () => !isOn(settingsOf(this).autocheck),
        take: (option, entry) => change((filtering ? option?.label : option) ?? text, entry),
        refuse: (entry) => {
          refuse(this, text, 'choice')
          // A lost look-up has left it there.
          if (target[entered.field] === text) change('', entry)
        },
        letChoose: offer,
        lookUpLater: (entry) => {
          const again = () => {
            forgetLost(form.pending, entered)
            return this.remoteMethod(text).then(() => this.takeTyped(text, isFirstMeant, entry))
          }
          letFollow(entered, entry, pairsOf(this), (open) =>
            checkLater(form.pending, { ...entered, again }, open),
          )
        },
      })
    },

    async afterRefer() {
      held = undefined
      const { config, form, target } = this
      const field = config.field ?? ''
      const script = methodOf(this, `refbtn_${config.key ?? ''}_afterref`)
      if (!script) return
      await script(settingsOf(this).refertype, field)
      if (this.parentrow) return
      const value = target[field]
      if (this.orirefvalue === undefined || textOf(value) !== textOf(this.orirefvalue)) {
        this.orirefvalue = value
        await form.valueChanged(field, value)
      }
      if (!this.filtering) form.validateField?.(field)
    },

    labelClick() {
      void methodOf(this, `label_${this.config.key ?? ''}_click`)?.(this.config)
      if (optionsOf(this.config).linkinto) openDetail(this)
    },
  }
}

/** Limits of the fields that a reference fills hold for what it brings, too. */
function keepOf(item: FormItem): Keep {
  const { form, filtering, parentrow } = item
  if (!parentrow) return headKeep(form, filtering, tellLimited)
  const cols = form.bindcards[parentrow]?.cols ?? []
  return keepIn(rowSource(item)?.items ?? {}, [...walkControls(cols)], tellLimited)
}

const pairsOf = (item: ReferItem): ReferPair[] =>
  referPairs(settingsOf(item).referfield, settingsOf(item).retfield, item.isExact)

async function conditionOf(item: FormItem): Promise<ReferCondition> {
  const { key = '', field } = item.config
  return referCondition(await methodOf(item, `refbtn_${key}_beforeref`)?.(settingsOf(item).refertype, field))
}

/** Writing stops at the first field that isn't there. Rows of cards take whatever comes. */
function writable(item: ReferItem, pairs: ReferPair[]): ReferPair[] {
  const gap = item.addsFields ? -1 : pairs.findIndex(({ target }) => !(target in item.target))
  if (gap < 0) return pairs
  const field = pairs[gap]?.target ?? ''
  void alertBox(item.filtering ? say`过滤字段[${field}]不存在` : say`表头字段[${field}]不存在`)
  return pairs.slice(0, gap)
}
