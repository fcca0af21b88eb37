import type { Component } from 'vue'
import ParameterDialog from './ParameterDialog.vue'
import RecipientPickers from './RecipientPickers.vue'

/** What both designers open over their page. */
export const dialogs: readonly Component[] = [ParameterDialog, RecipientPickers]
