/** A component that a designer wrote: its markup, its first data and its scripts. */
export interface ComponentDefinition {
  title?: string
  html?: string
  /** Text of a record. */
  data?: string
  methods?: ScriptEntry[]
  created?: string
  mounted?: string
  /** Of one that forms share: its style class and its style sheet. */
  cssname?: string
  compcss?: string
}

export interface ScriptEntry {
  /** "method", "compute" or "watch". */
  type?: string
  /** The name; of a watcher, what it watches: a key, or a path into the data. */
  funname?: string
  /** Names of parameters, with commas between them. */
  para?: string
  body?: string
}

export interface StoredComponent {
  id: string
  ctitle: string
  /** Text of its `ComponentDefinition`. Lists don't tell. */
  ccontent?: string
}
