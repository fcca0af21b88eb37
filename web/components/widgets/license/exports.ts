import { toast } from '@/lib/messages'
import { saveFile } from '@/lib/files/save'

/** What scripts may do with a finished certificate. */
export function certificateExports(canvas: () => HTMLCanvasElement | null, name: () => string) {
  /** Browsers don't give out what was drawn with a picture of another server. */
  async function finished<T>(use: (canvas: HTMLCanvasElement) => T | Promise<T>): Promise<T | undefined> {
    const drawn = canvas()
    if (!drawn) return undefined
    try {
      return await use(drawn)
    } catch (error) {
      if (!(error instanceof DOMException) || error.name !== 'SecurityError') throw error
      toast.warning('证书图片来自其他服务器，浏览器不允许导出')
      return undefined
    }
  }

  const asFile = (fileName: string) =>
    finished(async (drawn) => {
      const blob = await new Promise<Blob | null>((resolve) => drawn.toBlob(resolve))
      return blob && new File([blob], fileName, { type: blob.type })
    })

  const toConsole = (result: unknown) => {
    if (!result) return
    toast.done('请查看控制台')
    console.info(result)
  }

  return {
    handleSend: async () => toConsole(await asFile(`${name()}.png`)),
    handleBase64: async () => toConsole(await finished((drawn) => drawn.toDataURL())),
    async handleFile() {
      const file = await asFile(`${Date.now()}.png`)
      if (file) saveFile(file.name, file)
    },
    async handleUpload() {
      const picture = await finished((drawn) => drawn.toDataURL('image/jpeg', 0.92))
      const { width = 0, height = 0 } = canvas() ?? {}
      if (!picture) return
      const { jsPDF } = await import('jspdf')
      // The texts are part of the picture, so that the document needs no Chinese font.
      const orientation = width > height ? 'landscape' : 'portrait'
      const pdf = new jsPDF({ unit: 'px', format: [width, height], orientation, hotfixes: ['px_scaling'] })
      pdf.addImage(picture, 'JPEG', 0, 0, width, height)
      saveFile(`${name()}.pdf`, pdf.output('blob'))
    },
  }
}
