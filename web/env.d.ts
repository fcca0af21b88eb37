/// <reference types="vite/client" />

declare module 'element-plus/dist/index.full.min.mjs' {
  export * from 'element-plus'
}

/** The player without streaming formats. */
declare module 'video.js/core.es.js' {
  export { default } from 'video.js'
}
