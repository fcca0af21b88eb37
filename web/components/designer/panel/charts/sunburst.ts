/*
 * Edits the colours at `options.mapcolor`, each stored as an object with `color`.
 */
import { colour, list, type PanelRow } from '../rows'

export const sunburstRows: readonly PanelRow[] = [
  {
    label: '虚拟视图色阶',
    path: 'options.mapcolor',
    editor: list({ inputs: [{ path: 'color', editor: colour() }], fixed: true, keeps: true }),
  },
]
