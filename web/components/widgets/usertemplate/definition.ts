/** A component that a designer wrote: its markup, its first data and its scripts. */
export interface ComponentDefinition {
  html?: string
  /** Text of a record. */
  data?: string
  methods?: ScriptEntry[]
  created?: string
  mounted?: string
}

export interface ScriptEntry {
  type?: string
  /** The name; of a watcher, what it watches: a key, or a path into the data. */
  funname?: string
  /** Names of parameters, with commas between them. */
  para?: string
  body?: string
}
