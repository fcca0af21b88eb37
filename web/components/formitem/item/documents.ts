import { walkControls, type ControlDescriptor } from '@common/design'

/**
 * What is written into a document is nowhere but on the page until the record is saved. So what has been shown of these
 * controls stays on the page while something hides it, as the values of hidden fields stay in the record.
 */
export function holdDocument(controls: readonly ControlDescriptor[] = []): boolean {
  return [...walkControls(controls)].some(({ type }) => type === 'office')
}
