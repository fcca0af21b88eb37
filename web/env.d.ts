/// <reference types="vite/client" />

declare module 'element-plus/dist/index.full.min.mjs' {
  export * from 'element-plus'
}
