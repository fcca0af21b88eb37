import type { Component } from 'vue'
import type { ControlDescriptor } from '@common/design'
import type { DataSource, DataSourceField } from '../core/data-source'
import type { Designer } from '../core/designer'
import type { PanelRow, Target } from './rows'

/** The object behind an open property panel. Rows get it with the record that they edit. */
export interface Panel {
  /** The selected control, or the settings of the whole form. */
  readonly config: Target
  readonly form: Designer
  readonly datasource: readonly DataSource[]
  readonly gridcontrols: readonly ControlDescriptor[]
  /** The fields that the selected control can be bound to. */
  readonly bindableFields: readonly DataSourceField[]

  /** Writes a value for the user, creating the records on its way, and marks the design as unsaved. */
  edit(target: Target, path: string, value: unknown): void
  /** For operations that have changed a list or several keys themselves. What an answer brings late is no step of its own. */
  touch(isLate?: boolean): void
  /** The fields of the data set that a control is bound to. */
  fieldsOf(sourcecode: unknown): readonly DataSourceField[]

  openEntry(dialog: EntryDialog): void
  openCode(dialog: CodeDialog): void
  /** Picks the reference form of a record with `refertype`, `referformid` and `referviewformid`. */
  openReferFormList(target: Target): void
  copyField(field?: string): void
}

/** Edits one record by rows, in a dialog. */
export interface EntryDialog {
  title: string
  width?: string
  /** What the rows edit: a copy where "取 消" is to leave the original alone. */
  entry: Target
  rows?: readonly PanelRow[]
  /** For what rows can't draw; it gets `entry` and `panel`, and may close the dialog by the event `done`. */
  component?: Component
  /** What is wrong with the entry; the dialog stays open. */
  fault?(entry: Target): string | undefined
  /** "确 定". Without it the dialog has no buttons and every edit counts at once. */
  keep?(entry: Target): void
  /** The entry is a copy: edits leave the design as it is until `keep`. */
  isCopy?: boolean
  /** A double-click on the title makes it as large as the window. */
  growing?: boolean
}

/** Edits one text in the code editor. It is kept only by "确 定", and lost neither by Escape nor by a click beside it. */
export interface CodeDialog {
  title: string
  language: 'javascript' | 'html' | 'css' | 'json' | 'sql'
  text: string
  keep(text: string): void
  note?: string
  /** What "示例" inserts. */
  example?: string
  /** Offers the library of code snippets. */
  help?: boolean
}
