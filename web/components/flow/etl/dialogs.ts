import type { Component } from 'vue'
import { dialogs as shared } from '../notice/dialogs'
import FormulaDialog from './FormulaDialog.vue'
import HeaderDialog from './HeaderDialog.vue'
import LateDialogs from './LateDialogs.vue'

/** Whatever opens over the page; each gets `page`. */
export const dialogs: readonly Component[] = [HeaderDialog, LateDialogs, FormulaDialog, ...shared]
