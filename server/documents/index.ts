import { compareOperations } from './compare'
import { keptDocumentOperations } from './kept'
import { onlineDocumentOperations } from './online'

export const documentOperations = [
  ...keptDocumentOperations,
  ...onlineDocumentOperations,
  ...compareOperations,
]
