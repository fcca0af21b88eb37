import { mkdirSync, renameSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { companyOf } from '../company/company'
import { refuse, type CallContext } from '../core/operation'
import type { ServerSettings } from '../core/settings'

const longestPath = 1000

/** The path of a document below the folder for documents, which clients call "doc". Nothing else is ever reached. */
export function documentPath(folder: string, name: string): string {
  if (folder.length + name.length > longestPath) refuse('文档路径无效')
  const parts = `${folder}/${name}`.split('/').filter(Boolean)
  const isPlain = (part: string) => !/^\.|[\\:\u0000-\u001f\u007f]/.test(part)
  if (!name || parts.length < 2 || parts[0] !== 'doc' || !parts.every(isPlain)) return refuse('文档路径无效')
  return parts.join('/')
}

const ownPlace = ({ dataFolder }: ServerSettings, path: string) => join(dataFolder, 'documents', path)

/** Where a document lies: people's own ones come before those that came with the company. */
export function findDocument(
  { db, settings }: Pick<CallContext, 'db' | 'settings'>,
  path: string,
): string | undefined {
  return [ownPlace(settings, path), companyOf(db).folder.find(`documents/${path}`)].find(isFile)
}

function isFile(path: string | undefined): path is string {
  try {
    return statSync(path ?? '').isFile()
  } catch {
    return false
  }
}

/** A folder has the file's name, a file has a folder's, or a name is too long. */
const pathFaults = ['EISDIR', 'ENOTDIR', 'EEXIST', 'ENAMETOOLONG']

/** Makes a received file the document at a path. Nothing can happen between the check and the move. */
export async function placeDocument(
  settings: ServerSettings,
  received: string,
  path: string,
  check?: () => void,
): Promise<void> {
  const target = ownPlace(settings, path)
  try {
    check?.()
    mkdirSync(dirname(target), { recursive: true })
    renameSync(received, target)
  } catch (error) {
    await rm(received, { force: true })
    if (pathFaults.includes((error as NodeJS.ErrnoException).code ?? '')) refuse('文档路径无效')
    throw error
  }
}
