import { readFileSync } from 'node:fs'
import type { EtlGraph, ProcessParameter } from '../../common/etl/process'
import type { FlowGraph } from '../../common/flow/graph'
import type { MapNodeData } from '../../common/flow/map'
import type { ComponentDefinition } from '../../common/wire/user-component'
import { companyOf, findModel } from '../company/company'
import { tableOf } from '../company/model'
import type { Db } from '../core/database'
import { insertRow, unlessKnown } from '../core/rows'
import type { FlowKind } from '../etl/flows'
import { listedFields } from '../flow-maps/fields'
import { readText, storeText } from '../forms/global-css'
import { fillTable } from './fill-table'
import { followDesign, type FormFile } from './form-files'

/** A component that forms share, as its file tells it: long texts stand there line by line. */
interface ComponentFile extends Omit<ComponentDefinition, 'html' | 'compcss'> {
  title: string
  html: string[]
  compcss?: string[]
}

interface PartFile extends FormFile {
  /** Its place in the palette. */
  place: number
}

type NamedModel = Pick<MapNodeData, 'voucherno' | 'fields'>

interface FlowMapFile {
  kind: 'map' | 'rules'
  title: string
  model?: string
  /** Without the fields of the models that it names, which are looked up. */
  graph: FlowGraph<{ data?: NamedModel & { rules?: NamedModel[] } }>
}

interface ProcessingFile {
  kind: FlowKind
  name: string
  memo?: string
  parameters: ProcessParameter[]
  graph: EtlGraph
}

/** Stores the file of that name from its folder. */
type Taker = (db: Db, name: string, read: <Content>(path: string) => Content) => void

/** What designers go on working at, by its folder: the files only begin it. */
const takers: Record<string, Taker> = {
  components(db, id, read) {
    const { html, compcss = [], ...file } = read<ComponentFile>(`components/${id}.json`)
    const definition = { ...file, html: html.join('\n'), compcss: compcss.join('\n') }
    const component = { id, title: file.title, content: JSON.stringify(definition) }
    insertRow(db, 'user_components', component, unlessKnown)
  },
  'flow-maps': (db, code, read) => {
    const { kind, title, model = '', graph } = read<FlowMapFile>(`flow-maps/${code}.json`)
    for (const { meta } of graph.nodeList) {
      for (const asking of [meta.data, ...(meta.data?.rules ?? [])]) {
        const owner = companyOf(db).models.get(asking?.voucherno ?? '')
        if (asking && owner) asking.fields = listedFields(owner)
      }
    }
    insertRow(db, 'flow_maps', { code, kind, title, model, graph: JSON.stringify(graph) }, unlessKnown)
  },
  processes(db, code, read) {
    const { kind, name, memo = '', ...file } = read<ProcessingFile>(`processes/${code}.json`)
    const [graph, parameters] = [JSON.stringify(file.graph), JSON.stringify(file.parameters)]
    const published = { published_graph: graph, published_parameters: parameters }
    const flow = { kind, code, name, memo, graph, parameters, ...published }
    insertRow(db, 'processing_flows', flow, unlessKnown)
  },
}

/** Designs, by their folder. */
const designKinds: Record<string, Partial<FormFile>> = {
  forms: {},
  portals: { kind: 'data' },
  screens: { kind: 'screen' },
  parts: { kind: 'part' },
}

function takeDesign(
  db: Db,
  path: string,
  id: string,
  { place, ...file }: FormFile & Partial<PartFile>,
  now: Date,
): void {
  if (followDesign(db, path, id, file, now) && place !== undefined)
    insertRow(db, 'portal_parts', { id, code: id, title: file.title, place }, unlessKnown)
}

/** Examples by their classes, as designers' library stores them. */
type Snippets = { classname: string; items: { funname: string }[] }[]

/** Adds the code examples that the library has never had: designers are told to use them. */
function takeSnippets(db: Db, file: Snippets): void {
  const stored = JSON.parse(readText(db, 'snippets') || '[]') as Snippets
  const known = new Set(stored.flatMap(({ items }) => items.map(({ funname }) => funname)))
  for (const { items, ...group } of file) {
    const isAdded = (name: string) => isNewFile(db, `company/snippets.json/${name}`) && !known.has(name)
    const added = items.filter(({ funname }) => isAdded(funname))
    if (!added.length) continue
    const there = stored.find(({ classname }) => classname === group.classname)
    if (there) there.items.push(...added)
    else stored.push({ ...group, items: added })
    storeText(db, 'snippets', JSON.stringify(stored))
  }
}

/** Whether no earlier start has noted this; from now on it is noted. */
export const isNewFile = (db: Db, path: string): boolean =>
  db.run('insert or ignore into taken_files (path) values (?)', path).changes > 0

/** Stores every file that was not there at an earlier start. What people have stored or deleted stays so. */
export function takeFiles(db: Db, count?: number, now = new Date()): void {
  const { folder, rows } = companyOf(db)
  const isNew = (path: string) => isNewFile(db, path)
  const nameOf = (path: string) => path.replace(/^[^/]+\/|\.json$/g, '')
  for (const [subfolder, kind] of Object.entries(designKinds)) {
    for (const path of folder.filesIn(subfolder)) {
      folder.within(path, () => {
        takeDesign(db, path, nameOf(path), { ...folder.read<FormFile>(path), ...kind }, now)
      })
    }
  }
  for (const [subfolder, take] of Object.entries(takers)) {
    for (const path of folder.filesIn(subfolder)) {
      if (isNew(path)) folder.within(path, () => take(db, nameOf(path), (file) => folder.read(file)))
    }
  }
  for (const [code, make] of rows) {
    const model = findModel(db, code)
    const isEmpty = !db.has(`select 1 from ${tableOf(model)} limit 1`)
    if (isNew(`models/${code}`) && isEmpty)
      folder.within(`rows/${code}.json`, () => {
        fillTable(db, model, make(count), now)
      })
  }
  const css = folder.find('company/global.css')
  if (css && isNew('company/global.css')) storeText(db, 'css', readFileSync(css, 'utf8'))
  if (folder.find('company/snippets.json')) takeSnippets(db, folder.read('company/snippets.json'))
}
