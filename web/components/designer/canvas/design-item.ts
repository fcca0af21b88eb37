import { reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { ControlDefinition } from '@/components/formitem/control'
import { bindings } from '@/components/formitem/item/bindings'
import { readEntered } from '@/components/formitem/item/change'
import { isOn, optionsOf, type Choice, type FormItem, type ItemState } from '@/components/formitem/item/item'
import type { Renderers } from '@/components/formitem/renderers'
import { textBox } from '@/kit/undo-keys'
import { knownOf } from '@/lib/identity'
import { toast } from '@/lib/messages'
import { isUnchosen } from '@/components/host/record/defaults'
import type { Designer } from '../core/designer'

/**
 * The item of a control on the canvas, for the components that forms use. Its value is the control's default value. It
 * has no scripts, checks nothing and asks for nothing, and of its descriptor it writes the default value alone.
 */
export function createDesignItem(
  given: { readonly config: ControlDescriptor },
  { designer, control, id }: { designer: Designer; control: ControlDefinition; id: string },
): FormItem {
  const state: ItemState = {
    given,
    form: designer,
    parent: designer,
    part: null,
    control,
    id,
    currentitem: {},
    searchoptions: [],
    isSearching: false,
    btnstate: {},
    progressVisible: true,
  }
  const plain: object = Object.assign(Object.create(prototypeOf(designer.kind.renderers)) as object, state)
  const item = reactive(plain) as FormItem
  const own = Object.getOwnPropertyDescriptors(control.members?.(item) ?? {})
  for (const [name, member] of Object.entries(own)) {
    // Whatever the page does with values: here they are the design's.
    if (!(name in members)) Object.defineProperty(item, name, member)
  }
  return item
}

const nothing = () => undefined

const members: Partial<FormItem> & ThisType<FormItem> = {
  get value() {
    const { config } = this
    return bindingOf(this).read(isUnchosen(config) ? undefined : optionsOf(config).defaultValue, this)
  },
  set value(value) {
    const { config, form } = this
    const options = (config.options ??= {})
    // Lists stay lists in a design; records hold them as text.
    options.defaultValue = Array.isArray(value) ? value : bindingOf(this).write(value, this)
    ;(form as Designer).touch()
    // A click may have meant something else.
    if (!document.activeElement?.matches(textBox)) toast.note('已设为默认值')
  },
  write(value) {
    this.value = value
  },
  change(entered) {
    const kept = readEntered(this, entered)
    if (kept) this.value = kept.value
  },

  get isReadOnly() {
    return isOn(optionsOf(this.config).breadonly)
  },
  get required() {
    return isOn(optionsOf(this.config).required)
  },
  bdev: true,
  fault: '',
  filtering: false,
  ismobile: false,
  mobilehidden: false,
  visible_formula: () => true,
  get groupItems() {
    const { options } = optionsOf(this.config)
    return Array.isArray(options) ? (options as Choice[]) : []
  },
  get choices() {
    return this.groupItems
  },
  itemdata: [],
  transferdata: [],

  valueChanged: () => Promise.resolve(),
  btnclick: () => Promise.resolve(),
  selectSearch: () => Promise.resolve(),
  leave: nothing,
  enter: nothing,
  keyEnter: nothing,
  keyEnterEvent: nothing,
  autoListFilter: nothing,
  loadFiltered: () => Promise.resolve(),
  labelClick: nothing,
}

/** What items have on the canvas, over what those of the designed page have. */
const prototypeOf = knownOf(
  ({ itemPrototype }: Renderers) =>
    Object.create(itemPrototype, Object.getOwnPropertyDescriptors(members)) as object,
)

function bindingOf({ control }: FormItem) {
  return bindings[control.value?.record ?? 'plain']
}
