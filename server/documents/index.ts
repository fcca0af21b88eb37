/*
 * Joins the operations for storing, online editing and comparing documents in one list.
 */
import { compareOperations } from './compare'
import { storageOperations } from './storage'
import { onlineDocumentOperations } from './online'

export const documentOperations = [...storageOperations, ...onlineDocumentOperations, ...compareOperations]
