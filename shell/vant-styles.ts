import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Plugin } from 'vite'

/** Controls whose functions are called instead of being drawn. */
const functions: Record<string, string> = {
  showToast: 'toast',
  closeToast: 'toast',
  showDialog: 'dialog',
  showConfirmDialog: 'dialog',
  showImagePreview: 'image-preview',
  showNotify: 'notify',
}

const imported = /import\s*\{([^}]*)\}\s*from\s*["']vant["']/g

/** Whoever imports a control of Vant gets its style sheet with it, and nobody loads those of all the others. */
export const vantStyles = (): Plugin[] => [
  {
    name: 'vant-styles',
    transform(code, id) {
      if (id.includes('node_modules')) return undefined
      const names = [...code.matchAll(imported)].flatMap(([, list = '']) => list.split(','))
      const folders = names
        .map((name) => name.trim().split(/\s+as\s+/)[0] ?? '')
        .map((name) => functions[name] ?? (/^[A-Z]/.test(name) ? kebab(name) : ''))
      const styles = [...new Set(folders)].filter(Boolean).map(styleOf).filter(existsSync)
      const imports = styles.map((file) => `\nimport '${file}'`).join('')
      return imports ? { code: code + imports, map: null } : undefined
    },
  },
  {
    // The house's colours live on the body, so what Vant derives from them has to be worked out there too.
    name: 'vant-variables',
    enforce: 'pre',
    transform: (code, id) =>
      /\/vant\/.*\.css$/.test(id) ? { code: code.replaceAll(':root', 'body'), map: null } : undefined,
  },
]

// By its file: as packages they would be gathered anew, with a reload, for each control that a page adds.
const styleOf = (folder: string) =>
  resolve(`node_modules/vant/es/${folder}/style/index.mjs`).replaceAll('\\', '/')
const kebab = (name: string) => name.replace(/\B[A-Z]/g, '-$&').toLowerCase()
