import { fileURLToPath } from 'node:url'
import { companyFolder } from '../company/folder'

export const demoPath = fileURLToPath(new URL('.', import.meta.url))
export const demoFolder = companyFolder(demoPath)

/** Reads one of the demo company's plain files, by its path below this folder. */
export const readDemoFile = <Content>(path: string): Content => demoFolder.read<Content>(path)
