/// <reference types="vite/client" />
/// <reference types="web-bluetooth" />

declare module '@vant/touch-emulator'

interface ImportMetaEnv {
  readonly APP_VERSION?: string
}
