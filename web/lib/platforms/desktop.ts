/** What the desktop program around the page offers it; its operations answer by promise. */
interface DesktopProgram {
  DoPrint(
    kind: 'voprint' | 'listprint',
    templateId: string,
    voucherType: string,
    key: unknown,
    pdf: unknown,
  ): Promise<unknown>
}

declare global {
  interface Window {
    chrome?: { webview?: { hostObjects?: { JsCommon?: DesktopProgram } } }
  }
}

export function desktop(): DesktopProgram | undefined {
  return window.chrome?.webview?.hostObjects?.JsCommon
}
