import { readdirSync } from 'node:fs'
import type { ComponentDefinition } from '../../common/wire/user-component'
import { operation, required } from '../core/operation'
import { readDemoFile } from '../demo/files'

/** A component that forms share, as its file tells it: long texts stand there line by line. */
interface ComponentFile extends Omit<ComponentDefinition, 'html' | 'compcss'> {
  title: string
  html: string[]
  compcss?: string[]
}

const folder = new URL('../demo/components/', import.meta.url)
const components = new Map(
  readdirSync(folder).map((name) => {
    const { html, compcss = [], ...file } = readDemoFile<ComponentFile>(`components/${name}`)
    return [name.replace('.json', ''), { ...file, html: html.join('\n'), compcss: compcss.join('\n') }]
  }),
)

export const userComponentOperations = [
  operation('sysrun_getusertmp', { fields: { key: required }, right: 'user' }, ({ key }) => {
    const component = components.get(key)
    return component ? { id: key, ctitle: component.title, ccontent: JSON.stringify(component) } : null
  }),
]
