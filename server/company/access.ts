/**
 * Who may use what is asked for without a form, such as an action, an export or a reference: rights joined by ",",
 * or whoever has the right of this form, so that closing the form closes it too.
 */
export type Access = string | { form: string }
