/**
 * The pages of a company that nobody has designed yet, made from its data models, lists and references. Each is made
 * once: from then on it is a design like any other.
 */
export { listForm, referenceForm } from './list-forms'
export { recordForm } from './record-form'
