/*
 * Shows a plain-text document with Vue and lets callers read and change it through the interfaces
 * of `service.ts`. `init` makes one reactive state, starts the fetch, draws the view at once and
 * returns an editor whose getters and methods work on that same state. Its blocks stay empty until
 * the text has been fetched and parsed, so callers await `ready()` first; a failed fetch rejects
 * there. Places count from 1, and a collection's `Count` is fixed when the collection is read.
 */
import { h, reactive, render } from 'vue'
import { addressPart } from '@common/address-part'
import { fetchFile } from '@/lib/files/fetch'
import { baseUrl } from '@/lib/server'
import { readDocument, settleRevisions, type Block, type Part } from './plain-document'
import PlainDocumentView from './PlainDocumentView.vue'
import type { ActiveDocument, DocumentService, TableRow, Watermark } from './service'

/** What the stand-in shows. */
export interface PlainState {
  blocks: Block[]
  isReadOnly: boolean
  isTracking: boolean
  watermark?: Watermark
}

/**
 * Stands in for the online document service: shows documents that are plain texts and changes them in memory, in the
 * service's form. Nothing is stored.
 */
export const plainService: DocumentService = {
  OfficeType: { Writer: 'Writer', Spreadsheet: 'Spreadsheet', Presentation: 'Presentation', Pdf: 'Pdf' },
  init({ mount, customArgs }) {
    const state = reactive<PlainState>({ blocks: [], isReadOnly: false, isTracking: false })
    const path = `${String(customArgs.zolva_path)}${String(customArgs.zolva_filename)}`
    const loaded = fetchFile(baseUrl() + addressPart(path.replace(/^\//, '')))
      .then((file) => file.text())
      .then((text) => {
        state.blocks = readDocument(text)
      })
    // Another document in the same place takes the one before away.
    render(h(PlainDocumentView, { state, key: path }), mount)
    return { ready: () => loaded, Application: { ActiveDocument: activeDocument(state) } }
  },
}

function activeDocument(state: PlainState): ActiveDocument {
  const tables = () => state.blocks.filter((block) => block.kind === 'table')
  const controls = () =>
    state.blocks.flatMap((block) =>
      block.kind === 'table' ? [] : block.parts.filter((part): part is Required<Part> => Boolean(part.tag)),
    )
  // Accepting keeps the added paragraphs and drops the deleted ones, and rejecting does the
  // reverse, so both are one function with a different sort to keep.
  const settle = (kept: 'added' | 'deleted') => () => {
    state.blocks = settleRevisions(state.blocks, kept)
  }
  return {
    get TrackRevisions() {
      return state.isTracking
    },
    set TrackRevisions(isTracking) {
      state.isTracking = isTracking
    },
    Revisions: { AcceptAll: settle('added'), RejectAll: settle('deleted') },
    get ContentControls() {
      return collection(controls(), (part) => ({
        Tag: part.tag,
        SetPlaceholderText: ({ Text }: { Text: string }) => (part.text = Text),
      }))
    },
    get Tables() {
      return collection(tables(), ({ rows }) => ({
        Rows: {
          get Count() {
            return rows.length
          },
          Item: (place: number) => rowOf(rows, place),
          // The new row goes before the one at `place`: `Add(2)` splices at index 1, and `Count +
          // 1` appends. It gets as many empty cells as the first row has, or none in an empty
          // table.
          Add: (place: number) => rows.splice(place - 1, 0, new Array<string>(rows[0]?.length ?? 0).fill('')),
        },
      }))
    },
    SetReadOnly: ({ Value }) => (state.isReadOnly = Value),
    SetWatermark: (watermark) => (state.watermark = watermark),
  }
}

function collection<Thing, Shown>(things: Thing[], show: (thing: Thing) => Shown) {
  return { Count: things.length, Item: (place: number) => show(at(things, place)) }
}

function rowOf(rows: string[][], place: number): TableRow {
  const cells = at(rows, place)
  const cell = (column: number) => ({
    Range: {
      get Text() {
        return at(cells, column)
      },
      set Text(text) {
        // Called only for its error: without it, writing past the last column would lengthen the
        // row.
        at(cells, column)
        cells[column - 1] = text
      },
    },
  })
  return { Cells: { Item: cell }, Delete: () => rows.splice(rows.indexOf(cells), 1) }
}

function at<Thing>(things: Thing[], place: number): Thing {
  // Place 1 is index 0. An empty cell passes, since only `undefined` counts as absent.
  const thing = things[place - 1]
  if (thing === undefined) throw new RangeError(`The document has no part ${place} of this kind`)
  return thing
}
