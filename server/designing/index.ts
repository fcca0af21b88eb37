import { dataModelOperations } from './data-model'
import { dataSetOperations } from './data-sets'
import { definitionPageOperations } from './definition-pages'
import { designListOperations } from './design-list'
import { formulaOperations } from './formulas'
import { parameterOperations } from './parameters'
import { pickerOperations } from './pickers'
import { snippetOperations } from './snippets'
import { sourceTextOperations } from './source-texts'

/** What designers do beside loading and saving a form. */
export const designingOperations = [
  ...dataModelOperations,
  ...dataSetOperations,
  ...parameterOperations,
  ...pickerOperations,
  ...snippetOperations,
  ...formulaOperations,
  ...sourceTextOperations,
  ...definitionPageOperations,
  ...designListOperations,
]
