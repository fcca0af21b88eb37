/** Runs a function of one of a page's own page-wide objects. Rejects when the page has none of that name. */
export type Call = (object: string, member: string, args?: unknown[]) => Promise<unknown>

/** Shows web pages inside a page of the app. */
export interface WebView {
  /** Every page gets a view of its own: nothing of the former one is left. */
  load(address: string): void
  /** Reaches pages of the platform server alone. */
  call: Call
  close(): void
}

export interface ViewEvents {
  /** What pages of the platform server post. `answer` calls the very page that did: it may stand inside the shown one. */
  onMessage(posted: unknown, answer: Call): void
  /** A page has come, or could not be had. */
  onLoad(isThere: boolean): void
}
