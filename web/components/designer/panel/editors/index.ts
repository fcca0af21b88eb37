import type { Component } from 'vue'
import '@/kit/fields/fields.css'
import type { Editor } from '../rows'
import ActionEditor from './ActionEditor.vue'
import ButtonsEditor from './ButtonsEditor.vue'
import ColourEditor from './ColourEditor.vue'
import DateEditor from './DateEditor.vue'
import NumberEditor from './NumberEditor.vue'
import SecretEditor from './SecretEditor.vue'
import SelectEditor from './SelectEditor.vue'
import SwitchEditor from './SwitchEditor.vue'
import TextEditor from './TextEditor.vue'

/** What draws an editor. A row draws the other kinds itself. */
export const editors = {
  text: TextEditor,
  numeric: TextEditor,
  number: NumberEditor,
  switch: SwitchEditor,
  check: SwitchEditor,
  buttons: ButtonsEditor,
  select: SelectEditor,
  colour: ColourEditor,
  date: DateEditor,
  time: DateEditor,
  datetime: DateEditor,
  secret: SecretEditor,
  action: ActionEditor,
} as Partial<Record<Editor['kind'], Component>>
