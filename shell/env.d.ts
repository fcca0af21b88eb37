/// <reference types="vite/client" />

declare module '@vant/touch-emulator'

interface ImportMetaEnv {
  readonly APP_VERSION?: string
}
